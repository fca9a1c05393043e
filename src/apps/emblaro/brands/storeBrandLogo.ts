import { logoFileOf } from '#core/apps/providers/knownLogos.ts'
import { copySign } from '#core/apps/providers/localBrandLogos.ts'
import { sanitizeSvgMarkup } from '#core/apps/sanitizeSvgMarkup.ts'
import { supabase } from '#core/data/client.ts'
import { drawAnew } from '#core/files/drawAnew.ts'
import { publicFileAddress } from '#core/files/publicFileAddress.ts'
import { asFile, withViewBox } from '../parts/svgSize.ts'
import { fileSlugOf } from './brandSlug.ts'
import { withoutWhite } from './removeWhiteBackground.ts'

/** Sharp wherever the suite shows a brand. */
const side = 512

const bucket = () => supabase.storage.from('brand-logos')

export interface LogoFile {
  /** Without the dot. */
  extension: string
  content: Blob
}

/** A picture from elsewhere as what may stand in a public place: drawn anew, or a drawing that was cleaned. */
export async function cleanLogo(content: Blob, cutsWhite = false): Promise<LogoFile> {
  if (content.type.startsWith('image/svg')) {
    const clean = sanitizeSvgMarkup(withViewBox(await content.text()))
    if (!clean) throw new Error('This drawing can’t be read.')
    return { extension: 'svg', content: new Blob([asFile(clean)], { type: 'image/svg+xml' }) }
  }
  const picture = await drawAnew(content, side)
  return { extension: 'png', content: cutsWhite ? await withoutWhite(picture) : picture }
}

/** Puts a brand's logo where everyone in the workspace finds it, in place of the one before, and gives its address. */
export async function storeBrandLogo(
  workspaceId: string,
  name: string,
  { extension, content }: LogoFile,
  slug = fileSlugOf(name),
): Promise<string> {
  const path = `${workspaceId}/${slug}.${extension}`
  const { error } = await bucket().upload(path, content, {
    contentType: content.type,
    upsert: true,
  })
  if (error) throw error
  // Under its old address, browsers would go on showing the old picture.
  return `${bucket().getPublicUrl(path).data.publicUrl}?v=${Date.now()}`
}

/** The name under which a brand's logo is stored when it is taken from this address. */
export const fileNameFor = (name: string, address: string | undefined): string =>
  fileSlugOf(name) + (address === logoFileOf(name) ? copySign : '')

/** A logo that already lies with the workspace is no copy to be made. */
export const isStoredLogo = (workspaceId: string, address: string): boolean =>
  publicFileAddress(address).startsWith(bucket().getPublicUrl(`${workspaceId}/`).data.publicUrl)
