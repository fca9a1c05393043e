import type { DigitPlaces } from '#core/frame/useDigitKeys.ts'

/** The places that a digit leads to. */
export const viewKeys: DigitPlaces = [
  ['1', 'dashboard', 'Dashboard'],
  ['2', 'pipeline/board', 'Board of investors'],
  ['3', 'pipeline/investors', 'List of investors'],
  ['4', 'outreach', 'Outreach'],
  ['5', 'updates', 'Investor updates'],
  ['6', 'dataroom', 'Data room'],
  ['7', 'termsheet', 'Term sheets'],
  ['8', 'closing', 'Closing'],
  ['9', 'settings', 'Settings'],
]
