import { pageSettings } from '#core/data/pageSettings.ts'
import { publicFilesAt } from '#lib/publicFiles.ts'

/** A public file's address, or a text with several, as this page reaches them: others call the same backend by another name. */
export const publicFileAddress = (stored: string): string =>
  publicFilesAt(pageSettings().url, stored)
