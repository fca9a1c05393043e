import type { CSSProperties } from 'react'
import { pageSettings } from '#core/data/pageSettings.ts'
import { fontFamily } from '#core/fonts/fonts.ts'
import { accentTokens } from '#core/theme/accentTokens.ts'
import { defaultTheme, type FormTheme } from '#lib/forms/form.ts'
import { buttonFill, isDarkTheme, ownMediaPath, textSizeOf } from '#lib/forms/theme.ts'

/** How light a colour is, from 0 to 1. */
function lightness(color: string): number {
  const digits = color.replace('#', '')
  const full = digits.length < 6 ? [...digits].map((digit) => digit + digit).join('') : digits
  const [red = 0, green = 0, blue = 0] = [0, 2, 4].map(
    (at) => Number.parseInt(full.slice(at, at + 2), 16) / 255,
  )
  return 0.2126 * red ** 2.2 + 0.7152 * green ** 2.2 + 0.0722 * blue ** 2.2
}

/** Where this page finds one of the forms' own pictures, whatever the backend was called when it was stored. */
export function mediaAddress(stored: string | undefined): string | undefined {
  const path = ownMediaPath(stored)
  return path && pageSettings().url + path
}

/** What a theme makes of the pages of a form: the tokens of everything within, and what lies behind. */
export function formLook(theme: FormTheme) {
  const { backgroundColor, backgroundType, backgroundValue, backgroundBrightness = 100 } = theme
  const isBright = lightness(backgroundColor) > 0.18
  const isDark = isDarkTheme(theme) || !isBright
  // The usual white says nothing in a dark form.
  const surface = isDark && isBright ? undefined : backgroundColor
  const tint = (percent: number) =>
    `color-mix(in oklab, ${backgroundColor}, ${isDark ? 'white' : 'black'} ${percent}%)`
  const fill = buttonFill(theme)
  const firstFill = /#[\da-f]{3,8}/i.exec(fill)?.[0] ?? defaultTheme.primaryColor
  const style = {
    ...accentTokens(theme.primaryColor),
    ...(surface && {
      '--background': surface,
      '--muted': tint(isDark ? 7 : 4),
      '--accent': tint(isDark ? 12 : 7),
      '--border': tint(isDark ? 16 : 11),
      ...(isDark && { '--field': tint(4) }),
    }),
    ...(theme.questionColor && { '--inq-question-color': theme.questionColor }),
    ...(theme.answerColor && { '--inq-answer-color': theme.answerColor }),
    // The usual indigo is a hair too light for white words.
    '--inq-button': fill === firstFill ? `color-mix(in srgb, ${fill}, black 2%)` : fill,
    '--inq-button-text': theme.buttonTextColor ?? (lightness(firstFill) > 0.4 ? '#111827' : '#fff'),
    '--inq-text-size': `${textSizeOf(theme)}px`,
    '--radius-md': theme.borderRadius,
    '--radius-lg': theme.borderRadius,
    '--radius-xl': theme.borderRadius,
    fontFamily: fontFamily(theme.fontFamily),
    fontWeight: theme.fontWeight,
    fontStyle: theme.fontStyle,
  } as CSSProperties
  const picture = mediaAddress(backgroundValue)
  const behind: CSSProperties | undefined =
    backgroundType === 'solid' || !backgroundValue
      ? undefined
      : {
          background: picture ? `url("${picture}") center / cover` : backgroundValue,
          filter: `brightness(${backgroundBrightness}%)`,
        }
  return {
    className: isDark ? 'dark' : 'light',
    style,
    behind,
    fonts: [theme.fontFamily],
    /** For what a device shows around the page. */
    around: surface ?? '#0d0e12',
  }
}
