/** Where a template that somebody saves belongs. */
export const templateCategories: readonly (readonly [value: string, label: string])[] = [
  ['general', 'General'],
  ['pitch', 'Pitch'],
  ['sales', 'Sales'],
  ['report', 'Report'],
  ['education', 'Education'],
  ['creative', 'Creative'],
  ['marketing', 'Marketing'],
  ['event', 'Event'],
]

/** What the gallery is filtered by. */
export const galleryCategories: readonly (readonly [value: string, label: string])[] = [
  ['all', 'All'],
  ['pitch', 'Pitch'],
  ['sales', 'Sales'],
  ['report', 'Reports'],
  ['minimal', 'Minimal'],
  ['education', 'Education'],
  ['creative', 'Creative'],
  ['marketing', 'Marketing'],
  ['event', 'Events'],
]
