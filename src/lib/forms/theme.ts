import { defaultTheme, type FormQuestion, type FormTheme } from './form.ts'

const darkColors = ['#0f172a', '#18181b', '#1e293b', '#1a1a2e']

export const isDarkTheme = ({ darkMode, backgroundColor }: FormTheme): boolean =>
  darkMode === true || darkColors.includes(backgroundColor)

const angles: Record<string, number> = { horizontal: 90, vertical: 180, diagonal: 135 }

/** A colour, or a gradient. */
export function buttonFill(theme: Partial<FormTheme>): string {
  const { primaryColor = defaultTheme.primaryColor, buttonColor } = theme
  if (theme.buttonColorMode !== 'gradient') return buttonColor || primaryColor
  const start = theme.buttonGradientStart || buttonColor || primaryColor
  const end = theme.buttonGradientEnd || '#8b5cf6'
  return `linear-gradient(${angles[theme.buttonGradientDirection ?? ''] ?? 90}deg, ${start}, ${end})`
}

export interface ThemePreset {
  name: string
  theme: Partial<FormTheme>
}

/** The logo survives a preset, and nothing else that it doesn't set. */
export const applyThemePreset = (current: FormTheme, preset: Partial<FormTheme>): FormTheme => {
  const { logoUrl, logoSize, logoAlignment } = current
  const logo = Object.entries({ logoUrl, logoSize, logoAlignment }).filter(([, value]) => value)
  return { ...defaultTheme, ...Object.fromEntries(logo), ...preset }
}

export const textSizeOf = ({ fontSize, fontSizeValue }: FormTheme): number =>
  ({ small: 16, large: 26, custom: fontSizeValue || 20 })[fontSize ?? ''] ?? 20

export interface Gradient {
  angle: number
  from: string
  to: string
}

export const gradientText = ({ angle, from, to }: Gradient): string =>
  `linear-gradient(${angle}deg, ${from}, ${to})`

const color = '#[\\da-fA-F]{3,8}'
const gradient = new RegExp(`^linear-gradient\\((\\d{1,3})deg, (${color}), (${color})\\)$`)

export function readGradient(text: string | undefined): Gradient | undefined {
  const [, angle, from, to] = gradient.exec(text ?? '') ?? []
  return from && to ? { angle: Number(angle), from, to } : undefined
}

const bucket = '/storage/v1/object/public/inquira-media/'

/** Where one of our own pictures lies in the store; nothing for any other address. */
export function ownMediaPath(address: unknown): string | undefined {
  const [, path] = typeof address === 'string' ? address.split(bucket) : []
  return path && /^[\da-f-]{36}\/[\da-f-]{36}\.[a-z\d]{1,5}$/.test(path) ? bucket + path : undefined
}

/** All pictures, films and sounds of our own that a form names, by where they lie. */
export const ownMediaPaths = (form: object): string[] => [
  ...new Set(
    JSON.stringify(form).match(
      new RegExp(`${bucket}[\\da-f-]{36}/[\\da-f-]{36}\\.[a-z\\d]{1,5}`, 'g'),
    ),
  ),
]

const isColor = (value: unknown) =>
  typeof value === 'string' && new RegExp(`^${color}$`).test(value)
const isWord = (value: unknown) => typeof value === 'string' && /^[\w -]{1,60}$/.test(value)
const isNumber = (value: unknown) => typeof value === 'number' && Math.abs(value) <= 1000

const rules: Record<keyof FormTheme, (value: unknown) => boolean> = {
  primaryColor: isColor,
  backgroundColor: isColor,
  fontFamily: isWord,
  borderRadius: (value) => typeof value === 'string' && /^\d{1,3}(px|rem|%)?$/.test(value),
  backgroundType: isWord,
  darkMode: (value) => typeof value === 'boolean',
  questionColor: isColor,
  answerColor: isColor,
  buttonColor: isColor,
  buttonColorMode: isWord,
  buttonGradientStart: isColor,
  buttonGradientEnd: isColor,
  buttonGradientDirection: isWord,
  buttonTextColor: isColor,
  backgroundValue: (value) =>
    readGradient(String(value)) !== undefined || ownMediaPath(value) !== undefined,
  backgroundBrightness: isNumber,
  fontSize: isWord,
  fontSizeValue: isNumber,
  fontWeight: isNumber,
  fontStyle: isWord,
  logoUrl: (value) => ownMediaPath(value) !== undefined,
  logoSize: isNumber,
  logoAlignment: isWord,
}

/** Colours, numbers and pictures of our own. An address from elsewhere would learn who looks at the form. */
export function cleanTheme(theme: Partial<FormTheme>): FormTheme {
  const kept = Object.entries(theme).filter(([name, value]) =>
    rules[name as keyof FormTheme]?.(value),
  )
  return { ...defaultTheme, ...Object.fromEntries(kept) }
}

/** The same for the pictures of a question. A video or sound stands where its author put it. */
export function withOwnPictures(question: FormQuestion): FormQuestion {
  const { media, validation } = question
  const isForeign = media?.type === 'image' && !ownMediaPath(media.url)
  const own = (['optionImages', 'pictureChoiceImages'] as const).flatMap((name) => {
    const images = validation?.[name]
    if (!images) return []
    const kept = Object.entries(images).filter(([, address]) => ownMediaPath(address))
    return [[name, Object.fromEntries(kept)]]
  })
  return {
    ...question,
    ...(isForeign && { media: undefined }),
    ...(own.length > 0 && { validation: { ...validation, ...Object.fromEntries(own) } }),
  }
}
