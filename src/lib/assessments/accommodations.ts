/** What a test can grant people with disabilities or other needs. */
export interface Accommodation {
  name: string
  description: string
  type: keyof typeof accommodationTypes
  /** Offered first. */
  isDefault?: boolean
  config?: { multiplier?: number; breakMinutes?: number }
  /** What the candidate's page does by itself. Whatever it can't do, a person sees to. */
  mode?: 'contrast' | 'large' | 'larger' | 'still' | 'calm' | 'aloud'
  isUnlimited?: boolean
}

export const accommodationTypes = {
  time: { label: 'Time', color: '#3b82f6' },
  visual: { label: 'Visual', color: '#a855f7' },
  audio: { label: 'Audio', color: '#10b981' },
  input: { label: 'Input', color: '#f97316' },
  cognitive: { label: 'Cognitive', color: '#ec4899' },
  language: { label: 'Language', color: '#06b6d4' },
}

export const accommodations: readonly Accommodation[] = [
  {
    name: 'Extended Time (50%)',
    type: 'time',
    isDefault: true,
    config: { multiplier: 1.5 },
    description: 'Add 50% extra time to all timed sections of the assessment',
  },
  {
    name: 'Extended Time (100%)',
    type: 'time',
    config: { multiplier: 2 },
    description: 'Double the allotted time for all timed sections',
  },
  {
    name: 'Unlimited Time',
    type: 'time',
    isUnlimited: true,
    description: 'Remove all time constraints from the assessment',
  },
  {
    name: 'Screen Reader Mode',
    type: 'visual',
    isDefault: true,
    description: 'Optimize UI for screen readers with ARIA labels and sequential focus',
  },
  {
    name: 'High Contrast Mode',
    type: 'visual',
    isDefault: true,
    mode: 'contrast',
    description: 'Switch to high-contrast color scheme (WCAG AAA compliant)',
  },
  {
    name: 'Large Text (150%)',
    type: 'visual',
    isDefault: true,
    mode: 'large',
    description: 'Increase all text to 150% of base font size',
  },
  {
    name: 'Large Text (200%)',
    type: 'visual',
    mode: 'larger',
    description: 'Increase all text to 200% of base font size',
  },
  {
    name: 'Reduce Motion',
    type: 'visual',
    isDefault: true,
    mode: 'still',
    description: 'Disable animations, transitions, and auto-scrolling elements',
  },
  {
    name: 'Text-to-Speech',
    type: 'audio',
    mode: 'aloud',
    description: 'Enable browser TTS for all question content and instructions',
  },
  {
    name: 'Audio Descriptions',
    type: 'audio',
    description: 'Provide audio descriptions for images and visual-only content',
  },
  {
    name: 'Keyboard-Only Navigation',
    type: 'input',
    isDefault: true,
    description: 'Full assessment navigable via keyboard without mouse requirement',
  },
  {
    name: 'Switch Control Support',
    type: 'input',
    description: 'Support for single-switch and dual-switch input devices',
  },
  {
    name: 'Simplified Language',
    type: 'cognitive',
    description: 'Present questions in plain language at 8th-grade reading level',
  },
  {
    name: 'Section Breaks',
    type: 'cognitive',
    config: { breakMinutes: 5 },
    description: 'Add mandatory rest breaks between assessment sections',
  },
  {
    name: 'Distraction-Free Mode',
    type: 'cognitive',
    mode: 'calm',
    description: 'Minimize UI elements, hide progress bars and timers',
  },
  {
    name: 'Translation Support',
    type: 'language',
    description: 'Allow real-time translation of assessment content',
  },
]

const among = (names: readonly string[]) =>
  accommodations.filter(({ name }) => names.includes(name))

/** What granting these changes about the clock. A break between two sections is time that nobody takes away. */
export function timeFor(names: readonly string[], breaks: number) {
  const granted = among(names)
  return {
    factor: Math.max(1, ...granted.map(({ config }) => config?.multiplier ?? 1)),
    extraMinutes: Math.max(0, ...granted.map(({ config }) => (config?.breakMinutes ?? 0) * breaks)),
    isUnlimited: granted.some(({ isUnlimited }) => isUnlimited),
  }
}

export const modesFor = (names: readonly string[]) =>
  among(names).flatMap(({ mode }) => (mode ? [mode] : []))
