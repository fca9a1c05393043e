import { normalizeEmail } from '#lib/email.ts'
import { isObject, readFilled, readList, readObject } from '#lib/read.ts'

/** Where the stored settings keep who may see what. The row rules read the same key. */
export const accessKey = 'access'

/** What a person may see of one company, widest first. The database enforces the same levels. */
export const accessLevels = [
  {
    role: 'admin',
    label: 'Full access',
    description: 'Sees everything, the audit trail included, and can undo transactions.',
  },
  {
    role: 'editor',
    label: 'Editor',
    description: 'Works on all records, without the audit trail.',
  },
  {
    role: 'auditor',
    label: 'Auditor',
    description: 'Reads everything and changes nothing.',
  },
  {
    role: 'investor',
    label: 'Investor',
    description: 'Sees who owns the company: holders, share classes, rounds and transactions.',
  },
  {
    role: 'employee',
    label: 'Employee',
    description: 'Sees only their own holdings and grants.',
  },
  {
    role: 'none',
    label: 'No access',
    description: 'Has no part in the company, whatever else they do in the workspace.',
  },
] as const

export type AccessRole = (typeof accessLevels)[number]['role']
/** A whole domain never gets full access; that is given by name. */
export type RuleRole = Exclude<AccessRole, 'admin'>
export const ruleLevels: readonly { role: RuleRole; label: string }[] = accessLevels.filter(
  (level) => level.role !== 'admin',
)

/** Whom no rule holds back sees everything. */
export const labelOfLevel = (level: AccessRole = 'admin'): string =>
  accessLevels.find(({ role }) => role === level)?.label ?? ''

/** Those who see a part of one company only: they come as its guests, and find nothing else. */
export type GuestRole = 'investor' | 'employee'
export type MemberRole = Exclude<AccessRole, GuestRole | 'none'>
export const isGuest = (role: AccessRole): role is GuestRole =>
  role === 'investor' || role === 'employee'

/** Whether a level takes a workspace role that may write, which comes along with it. */
export const worksOnRecords = (role: AccessRole | undefined) =>
  role === 'admin' || role === 'editor'

interface AccessPerson {
  email: string
  role: AccessRole
  name?: string
  addedAt?: string
}

export interface AccessConfig {
  people: AccessPerson[]
  domainRules: { domain: string; role: RuleRole }[]
  defaultRole?: RuleRole
}

const readRole = (value: unknown): AccessRole | undefined =>
  accessLevels.find(({ role }) => role === value)?.role

function readRuleRole(value: unknown): RuleRole | undefined {
  const role = readRole(value)
  return role === 'admin' ? undefined : role
}

function readPerson(value: unknown): AccessPerson | undefined {
  const stored = readObject(value)
  const email = normalizeEmail(stored.email)
  const role = readRole(stored.role)
  if (!email.includes('@') || !role) return undefined
  const name = readFilled(stored.name)
  const { addedAt } = stored
  return {
    email,
    role,
    ...(name && { name }),
    ...(typeof addedAt === 'string' && { addedAt }),
  }
}

/** The domain of an address, or nothing when the text can't be one. */
export function normalizeDomain(value: unknown): string | undefined {
  const domain = readFilled(value)?.toLowerCase() ?? ''
  return /^[^\s@]+$/.test(domain) ? domain : undefined
}

function readRule(value: unknown): { domain: string; role: RuleRole } | undefined {
  const stored = readObject(value)
  const domain = normalizeDomain(stored.domain)
  const role = readRuleRole(stored.role)
  return domain && role ? { domain, role } : undefined
}

/** One entry per key: a later one replaces an earlier one in its place. */
function lastOfEach<T>(values: (T | undefined)[], keyOf: (value: T) => string): T[] {
  const present = values.filter((value) => value !== undefined)
  return [...new Map(present.map((value) => [keyOf(value), value])).values()]
}

export function normalizeAccessConfig(value: unknown): AccessConfig {
  if (!isObject(value)) return { people: [], domainRules: [] }
  const defaultRole = readRuleRole(value.defaultRole)
  return {
    people: lastOfEach(readList(value.people).map(readPerson), ({ email }) => email),
    domainRules: lastOfEach(readList(value.domainRules).map(readRule), ({ domain }) => domain),
    ...(defaultRole && { defaultRole }),
  }
}

interface ResolvedAccess {
  role: AccessRole
  source: 'person' | 'domain' | 'default'
}

/** The role that the configuration gives an address, or nothing when no rule names it. */
export function resolveAccessRole(
  config: AccessConfig,
  address: string | null | undefined,
): ResolvedAccess | undefined {
  const email = normalizeEmail(address)
  const person = config.people.find((entry) => entry.email === email)
  if (person) return { role: person.role, source: 'person' }
  const at = email.lastIndexOf('@')
  const rule = at > 0 && config.domainRules.find(({ domain }) => domain === email.slice(at + 1))
  if (rule) return { role: rule.role, source: 'domain' }
  return config.defaultRole && { role: config.defaultRole, source: 'default' }
}

/** The configuration with a person's level set, or taken away. */
export function withLevel(config: AccessConfig, address: string, role?: AccessRole): AccessConfig {
  const email = normalizeEmail(address)
  const known = config.people.find((person) => person.email === email)
  const others = config.people.filter((person) => person !== known)
  const person = { addedAt: new Date().toISOString(), ...known, email }
  return { ...config, people: role ? [...others, { ...person, role }] : others }
}
