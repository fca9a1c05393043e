import { normalizeEntityName, stripLegalSuffix, stripPersonTitles } from '#lib/compare/names.ts'
import { nameKey } from '#lib/text.ts'
import type { FundCompany, FundContact, FundDeal } from './records.ts'
import { reading } from './rows.ts'

/** "Acme" is "ACME GmbH". */
export const companyKey = (name: string): string =>
  stripLegalSuffix(normalizeEntityName(name)) || nameKey(name)

/** "Dr. Ada  Lind" is Ada Lind. */
export const personKey = (name: string): string =>
  stripPersonTitles(normalizeEntityName(name)) || nameKey(name)

// Asked of thousands each time that one of them opens.
export const companyKeyOf = reading(({ name }: FundCompany) => companyKey(name))
export const personKeyOf = reading(({ name }: FundContact) => personKey(name))

type Named = Pick<FundDeal, 'title' | 'companyName' | 'roundType'>

export const dealKey = ({ title, companyName }: Omit<Named, 'roundType'>): string =>
  `${nameKey(title)}\n${companyKey(companyName)}`

/** A company's next round is another deal, also under the same title. */
export const isSameDeal = (a: Named, b: Named): boolean =>
  a.roundType === b.roundType && dealKey(a) === dealKey(b)

type Reached = Pick<FundContact, 'email' | 'companyName'>

/** Whether two people of one name are the same: by their address, or their company. Founders may share an address. */
export function isSamePerson(a: Reached, b: Reached): boolean {
  if (a.email && b.email && nameKey(a.email) === nameKey(b.email)) return true
  const [here, there] = [companyKey(a.companyName ?? ''), companyKey(b.companyName ?? '')]
  if (here && there) return here === there
  return !(a.email && b.email)
}
