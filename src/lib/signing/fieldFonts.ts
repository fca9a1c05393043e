import type { FontStyle } from '../papers/fonts.ts'

type Face = FontStyle['face']

/** The fonts that a field can have, and the face of the signed file that looks like each. */
export const FIELD_FONT_CHOICES: readonly { label: string; value: string; face: Face }[] = [
  { label: 'Inter (Default)', value: 'Inter, system-ui, sans-serif', face: 'sans' },
  { label: 'Dancing Script', value: "'Dancing Script', cursive", face: 'script' },
  { label: 'JetBrains Mono', value: "'JetBrains Mono', monospace", face: 'mono' },
  { label: 'Georgia', value: 'Georgia, serif', face: 'serif' },
  { label: 'Courier New', value: "'Courier New', monospace", face: 'typewriter' },
  { label: 'Arial', value: 'Arial, sans-serif', face: 'plain' },
]

/** Documents may bring fonts of their own. */
export const faceOf = (family: string | null): Face =>
  FIELD_FONT_CHOICES.find(({ value }) => value === family)?.face ??
  (/georgia|times|(^|[^-])serif/i.test(family ?? '') ? 'serif' : 'sans')
