import { saveFile } from '#core/files/saveFile.ts'
import type { Skin } from '#core/theme/skins.ts'

/** A skin for somebody else: without its description, and with the words of its branding alone. */
export function skinText({ name, colors, typography, radius, effects, branding, iconPack }: Skin) {
  const { appName, tagline } = branding
  return JSON.stringify(
    { name, colors, typography, radius, effects, branding: { appName, tagline }, iconPack },
    null,
    2,
  )
}

/** A theme of the library, whole. */
export function themeText({
  name,
  description,
  colors,
  typography,
  radius,
  effects,
  branding,
  iconPack,
}: Skin) {
  return JSON.stringify(
    { name, description, colors, typography, radius, effects, branding, iconPack },
    null,
    2,
  )
}

export const skinFileName = (name: string, kind: 'skin' | 'theme'): string =>
  `${name.toLowerCase().replace(/\s+/g, '-')}-${kind}.json`

export const saveJson = (fileName: string, text: string): void =>
  saveFile(fileName, new Blob([text], { type: 'application/json' }))
