import type { DigitPlaces } from '#core/frame/useDigitKeys.ts'

/** The places that a digit leads to. */
export const viewKeys: DigitPlaces = [
  ['1', 'dashboard', 'Overview'],
  ['2', 'contracts', 'Contracts'],
  ['3', 'templates', 'Templates'],
  ['4', 'clauses', 'Clauses'],
  ['5', 'obligations', 'Obligations'],
  ['6', 'approvals', 'Approvals'],
  ['7', 'analytics', 'Analytics'],
  ['8', 'settings', 'Settings'],
]
