/** The areas and actions that the database tells apart; a pair such as "sales.edit" is a capability. */
export const financeAreas = [
  'sales',
  'purchases',
  'expenses',
  'banking',
  'accounting',
  'payroll',
  'reports',
  'settings',
] as const
export type FinanceArea = (typeof financeAreas)[number]

export const financeActions = ['view', 'edit', 'approve', 'post'] as const
export type FinanceAction = (typeof financeActions)[number]

/**
 * What a screen asks for. An action alone means the area of the section in which the control stands;
 * "manage" is for the company's own lists and settings, "admin" for what decides over others.
 */
export type Capability = FinanceAction | 'manage' | 'admin' | `${FinanceArea}.${FinanceAction}`

const verbs: Record<string, string> = {
  view: 'view',
  edit: 'edit',
  approve: 'approve records in',
  post: 'post entries in',
  manage: 'manage',
  admin: 'administer',
}

export const verbOf = (capability: Capability): string =>
  verbs[capability.split('.').at(-1) ?? ''] ?? 'change'

/** The capability by its full name, as the database knows it. */
export function fullCapability(capability: Capability, area: FinanceArea): string {
  if (capability === 'admin' || capability.includes('.')) return capability
  return capability === 'manage' ? 'settings.edit' : `${area}.${capability}`
}
