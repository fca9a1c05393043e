import { isObject } from '#lib/read.ts'

export type SortOrder = 'default' | 'frequency' | 'recent' | 'alphabetical'
export type TransitionStyle =
  'slide' | 'fade' | 'scale' | 'morph' | 'flip' | 'bounce' | 'blur' | 'instant'

/** How the launcher looks and behaves. A change inside a group passes the whole group. */
export interface LauncherConfig {
  transitionStyle: TransitionStyle
  animationsEnabled: boolean
  /** How many apps stand behind each tab. */
  showTabCounts: boolean
  behaviorConfig: {
    sortOrder: SortOrder
    showFavorites: boolean
    /** Opens on the tab, folder or collection that was shown last. */
    keepView: boolean
  }
  accessibilityConfig: {
    reducedMotion: 'system' | 'always-on' | 'always-off'
    focusIndicator: 'ring' | 'underline' | 'background'
    highContrast: boolean
    labelFontSize: 'small' | 'normal' | 'large'
  }
  backgroundConfig: {
    style: 'solid' | 'gradient' | 'mesh' | 'particle' | 'blur-only'
    overlayOpacity: number
    backdropBlur: 'none' | 'light' | 'medium' | 'heavy'
    accentGlow: boolean
  }
  feedbackConfig: {
    soundEnabled: boolean
    soundVolume: number
    hapticEnabled: boolean
  }
  cardStyle: {
    size: 'compact' | 'normal' | 'large'
    showDescriptions: boolean
  }
  animationConfig: {
    staggerSpeed: 'fast' | 'normal' | 'slow'
    hoverIntensity: 'subtle' | 'normal' | 'playful'
  }
}

export const configGroups = [
  'behaviorConfig',
  'accessibilityConfig',
  'backgroundConfig',
  'feedbackConfig',
  'cardStyle',
  'animationConfig',
] as const

export const defaultConfig: LauncherConfig = {
  transitionStyle: 'scale',
  animationsEnabled: true,
  showTabCounts: true,
  behaviorConfig: { sortOrder: 'default', showFavorites: true, keepView: false },
  accessibilityConfig: {
    reducedMotion: 'system',
    focusIndicator: 'ring',
    highContrast: false,
    labelFontSize: 'normal',
  },
  backgroundConfig: {
    style: 'solid',
    overlayOpacity: 100,
    backdropBlur: 'medium',
    accentGlow: false,
  },
  feedbackConfig: { soundEnabled: false, soundVolume: 40, hapticEnabled: false },
  cardStyle: { size: 'normal', showDescriptions: true },
  animationConfig: { staggerSpeed: 'fast', hoverIntensity: 'subtle' },
}

/** Whether the settings hold all of these values. Those that were read from storage are never the same object. */
export function hasSettings(config: LauncherConfig, wanted: Partial<LauncherConfig>): boolean {
  const holds = (held: unknown, value: unknown): boolean =>
    isObject(value) && isObject(held)
      ? Object.entries(value).every(([field, part]) => holds(held[field], part))
      : held === value
  return holds(config, wanted)
}
