import { isEmail, normalizeEmail } from '#lib/email.ts'
import type { SafeInstrument } from '../../records/safes.ts'
import type { Shareholder } from '../../records/shareholders.ts'

export interface InviteCandidate {
  email: string
  name: string
  source: 'shareholder' | 'safe'
  shareholderId: string | null
}

const defaultTypes: ReadonlySet<string> = new Set(['vc', 'angel', 'investor', 'entity', 'fund'])

interface CapTableInvestors {
  shareholders: readonly Pick<Shareholder, 'id' | 'name' | 'email' | 'type'>[]
  safes: readonly Pick<SafeInstrument, 'investor_name' | 'investor_email'>[]
  /** Addresses that are not to be proposed again. */
  knownEmails: Iterable<string>
  investorTypes?: ReadonlySet<string>
}

/** The investors of the cap table who could be invited, each address once, holders first. */
export function collectInvestorInviteCandidates({
  shareholders,
  safes,
  knownEmails,
  investorTypes = defaultTypes,
}: CapTableInvestors): InviteCandidate[] {
  const known = new Set(knownEmails)
  const investors: InviteCandidate[] = [
    ...shareholders
      .filter(({ type }) => investorTypes.has(type.toLowerCase()))
      .map(({ id, name, email }) => ({
        email: normalizeEmail(email),
        name,
        source: 'shareholder' as const,
        shareholderId: id,
      })),
    ...safes.map(({ investor_name, investor_email }) => ({
      email: normalizeEmail(investor_email),
      name: investor_name,
      source: 'safe' as const,
      shareholderId: null,
    })),
  ]
  return investors.filter(({ email }) => {
    if (!isEmail(email) || known.has(email)) return false
    known.add(email)
    return true
  })
}
