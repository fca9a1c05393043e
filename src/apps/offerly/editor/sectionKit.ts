/*
 * Sets which blocks the section editor offers and where its pictures are stored. One set of names
 * filters both the nodes and the slash menu, and pictures go into the workspace's own bucket.
 */
import { s3Bucket } from '#core/files/s3Bucket.ts'
import { blockItems } from '#core/richText/blocks/blockItems.ts'
import { withBlocks } from '#core/richText/blocks/blockNodes.ts'
import { faultOf } from '#core/richText/blocks/media/uploads.ts'
import type { TextKit } from '#core/richText/kit.ts'
import type { AddPicture } from '#core/richText/pictures.ts'
import { storedNodes } from '#core/richText/storedNodes.ts'

/** What serves visitors. Blocks that keep files elsewhere would stay closed to them. */
const blocks = new Set([
  'image',
  'callout',
  'button',
  'toggle',
  'toggleSummary',
  'toggleContent',
  'toggleKeys',
])

/**
 * A block missing from the set is neither a node nor a slash item here. Items without a makes name
 * are dropped as well.
 */
export const sectionKit: TextKit = {
  nodes: withBlocks(storedNodes).filter(({ name }) => blocks.has(name)),
  slashItems: blockItems.filter(({ makes = '' }) => blocks.has(makes)),
}

/** Keeps pictures where the links of the workspace's pages open them. */
export function pictureStore(workspaceId: string): AddPicture {
  const addPicture: AddPicture = async (file, onProgress) => {
    const fault = faultOf('image', file)
    if (fault) throw new Error(fault)
    // A fresh random key for each upload, so two files of the same name don't overwrite each
    // other.
    const key = `pictures/${crypto.randomUUID()}`
    const { data, error } = await s3Bucket('offerly', workspaceId).upload(key, file, { onProgress })
    if (!data) throw error
    // The key, app and workspace travel with the address, so the stored picture can be traced to
    // its file.
    return {
      src: data.publicUrl,
      'data-s3-key': key,
      'data-s3-app': 'offerly',
      'data-s3-workspace': workspaceId,
    }
  }
  addPicture.home = { app: 'offerly', workspaceId }
  return addPicture
}
