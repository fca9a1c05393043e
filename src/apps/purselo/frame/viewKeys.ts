import type { DigitPlaces } from '#core/frame/useDigitKeys.ts'

/** The views that a digit leads to. */
export const viewByDigit: DigitPlaces = [
  ['0', 'home', 'Home'],
  ['1', 'pipeline', 'Pipeline'],
  ['2', 'deals', 'Deals'],
  ['3', 'companies', 'Companies'],
  ['4', 'people', 'People'],
  ['5', 'activities', 'Activities'],
  ['6', 'portfolio', 'Portfolio'],
  ['7', 'fundraising', 'Fundraising'],
  ['8', 'analytics', 'Analytics'],
  ['9', 'events', 'Events'],
]
