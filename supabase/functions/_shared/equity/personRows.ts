import type { OpenOffer, PersonRows } from '#lib/equity/personEquity.ts'
import type { Grant } from '#lib/grants/grant.ts'
import { withTerms } from '#lib/notes/grantNotes.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import type { OutsideLink } from '../outside/links.ts'

/** A link to the equity portal. */
export interface EquityLink extends OutsideLink {
  company_id: string
  shareholder_id: string | null
  email: string | null
}

interface StoredPerson extends PersonRows {
  company: string
  workspace_id: string
  currency: string | null
  region: string | null
  logo_url: string | null
  brand_color: string | null
  documents: StoredDocument[]
  offers: OpenOffer[]
}

export interface StoredDocument {
  id: string
  category: string
  title: string
  description: string | null
  executed_date: string | null
  created_at: string
  file_size: number | null
  file_url: string | null
  mime_type: string | null
}

/** The rows of the person whose link it is. */
export async function personRows(
  host: FunctionHost,
  link: EquityLink & { proved_email: string },
): Promise<StoredPerson> {
  const data = dataOf(
    await asService(host).rpc('sharewick_person_equity', {
      p_company_id: link.company_id,
      p_email: link.proved_email,
      p_shareholder_id: link.shareholder_id ?? undefined,
    }),
  )
  const person = data as unknown as StoredPerson
  const grants: (Grant & { notes?: string | null })[] = person.grants
  return { ...person, grants: grants.map(withTerms) }
}
