const options = <const Value extends string>(choices: Record<Value, string>) =>
  Object.entries<string>(choices).map(([value, label]) => ({ value, label }))

export const tones = options({
  professional: 'Professional',
  friendly: 'Friendly',
  formal: 'Formal',
  casual: 'Casual',
  academic: 'Academic',
})
export const readabilityTargets = options({
  simple: 'For everyone',
  moderate: 'For business readers',
  advanced: 'For specialists',
})
export const sensitivities = options({
  low: 'Only clear mistakes',
  medium: 'Balanced',
  high: 'Everything',
})
export const groupings = options({ type: 'By kind', position: 'In order of the text' })
export const highlightStyles = options({
  underline: 'Underline',
  background: 'Background',
  both: 'Both',
})
