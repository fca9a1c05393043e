/*
 * Rewrites the theme part inside a zipped PowerPoint file: it unpacks the parts, replaces five
 * colours and two Latin typefaces by regular expressions, and packs everything again.
 */
import { strFromU8, strToU8, unzipSync, type Zippable, zipSync } from 'fflate'
import type { DeckTheme } from '../model/theme.ts'
import { fileColor } from './pptxRules.ts'

const place = 'ppt/theme/theme1.xml'

/** A PowerPoint file whose new slides and pickers have the deck's colours and fonts, too. */
export function withTheme(file: Uint8Array, { colors, fonts }: DeckTheme): Uint8Array {
  const parts = unzipSync(file)
  const named: Record<string, string> = {
    dk1: colors.text,
    lt1: colors.background,
    dk2: colors.secondary,
    accent1: colors.primary,
    accent2: colors.accent,
  }
  const faces: Record<string, string> = { major: fonts.heading, minor: fonts.body }
  const theme = strFromU8(parts[place]!)
    .replace(/<a:(dk1|lt1|dk2|accent1|accent2)>.*?<\/a:\1>/gs, (usual, name: string) => {
      // A colour that fileColor cannot read, or sees as transparent, leaves the usual entry of the
      // file as it was.
      const color = fileColor(named[name])?.color
      return color ? `<a:${name}><a:srgbClr val="${color}"/></a:${name}>` : usual
    })
    .replace(/(<a:(major|minor)Font>\s*<a:latin typeface=")[^"]*"[^>]*>/g, (_, start, kind) => {
      // These characters would end the attribute or break the XML, so they are dropped rather than
      // escaped.
      return `${start}${faces[kind]!.replace(/[<>&"]/g, '')}"/>`
    })
  const packed = Object.entries({ ...parts, [place]: strToU8(theme) }).map(
    // Pictures are as small as they get.
    ([name, bytes]) => [name, [bytes, { level: name.startsWith('ppt/media/') ? 0 : 6 }]],
  )
  return zipSync(Object.fromEntries(packed) as Zippable)
}
