export type Direction = 'ltr' | 'rtl'

export interface ProseloLanguage {
  code: string
  name: string
  nativeName: string
  direction: Direction
}

const language = (
  code: string,
  name: string,
  nativeName: string,
  direction: Direction = 'ltr',
): ProseloLanguage => ({ code, name, nativeName, direction })

/** The languages in which texts can be checked, in the order of the picker. */
export const proseloLanguages: readonly ProseloLanguage[] = [
  language('auto', 'Auto Detect', 'Auto'),
  language('ar', 'Arabic', 'العربية', 'rtl'),
  language('en', 'English', 'English'),
  language('es', 'Spanish', 'Español'),
  language('fr', 'French', 'Français'),
  language('de', 'German', 'Deutsch'),
  language('he', 'Hebrew', 'עברית', 'rtl'),
  language('fa', 'Persian', 'فارسی', 'rtl'),
  language('ur', 'Urdu', 'اردو', 'rtl'),
  language('zh', 'Chinese', '中文'),
  language('ja', 'Japanese', '日本語'),
  language('ru', 'Russian', 'Русский'),
  language('pt', 'Portuguese', 'Português'),
  language('it', 'Italian', 'Italiano'),
  language('tr', 'Turkish', 'Türkçe'),
  language('ko', 'Korean', '한국어'),
]

export interface ProseloModel {
  id: string
  name: string
  description: string
  speed: 'slow' | 'medium' | 'fast'
  quality: 'high' | 'balanced' | 'medium'
  /** Announced, and not yet to be chosen. */
  disabled?: boolean
  comingSoon?: boolean
  isPremium?: boolean
}

const announced = { disabled: true, comingSoon: true, isPremium: true }

export const proseloModels: readonly ProseloModel[] = [
  {
    id: 'orvane/summit',
    name: 'Orvane Summit',
    description: 'Most powerful, highest accuracy',
    speed: 'slow',
    quality: 'high',
    ...announced,
  },
  {
    id: 'orvane/meridian',
    name: 'Orvane Meridian',
    description: 'Professional-grade analysis',
    speed: 'medium',
    quality: 'high',
    ...announced,
  },
  {
    id: 'orvane/brisk',
    name: 'Orvane Brisk',
    description: 'Quick checks, optimized',
    speed: 'fast',
    quality: 'balanced',
    ...announced,
  },
  {
    id: 'google/gemini-3-flash-preview',
    name: 'Gemini Flash',
    description: 'Fast & balanced (default)',
    speed: 'fast',
    quality: 'balanced',
  },
  {
    id: 'google/gemini-2.5-pro',
    name: 'Gemini Pro',
    description: 'Best accuracy, slower',
    speed: 'slow',
    quality: 'high',
  },
  {
    id: 'google/gemini-2.5-flash',
    name: 'Gemini 2.5 Flash',
    description: 'Good balance',
    speed: 'medium',
    quality: 'balanced',
  },
  {
    id: 'openai/gpt-5-mini',
    name: 'GPT-5 Mini',
    description: 'Alternative perspective',
    speed: 'medium',
    quality: 'balanced',
  },
  {
    id: 'openai/gpt-5-nano',
    name: 'GPT-5 Nano',
    description: 'Fastest, simple checks',
    speed: 'fast',
    quality: 'medium',
  },
]

export const getLanguageDirection = (code: string): Direction =>
  proseloLanguages.find((each) => each.code === code)?.direction ?? 'ltr'

export const isRtlLanguage = (code: string): boolean => getLanguageDirection(code) === 'rtl'

/** By any letter that is written from right to left. */
export const directionFromRtlCharacters = (text: string): Direction =>
  /[\u0591-\u07ff\ufb1d-\ufdfd\ufe70-\ufefc]/.test(text) ? 'rtl' : 'ltr'

/** By the first letter that has a direction. */
export function detectTextDirection(text: string): Direction {
  const [first] =
    /[\u0591-\u08ff\ufb1d-\ufdff\ufe70-\ufeffA-Za-z\u00c0-\u024f\u0370-\u03ff\u0400-\u04ff]/.exec(
      text,
    ) ?? []
  return first && /[\u0591-\u08ff\ufb1d-\ufeff]/.test(first) ? 'rtl' : 'ltr'
}
