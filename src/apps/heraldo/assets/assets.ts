/*
 * Keeps the asset library, in which each asset is a file in a storage bucket plus a row that
 * describes it. The row's storage_path links the two, and publicAddress derives the address from
 * it. Uploading stores the file before the row, and deleting takes the file away before the row.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { defineRecords, removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export type Asset = Row<'heraldo_assets'>

const bucket = 'heraldo-assets'

export const assets = defineRecords({
  table: 'heraldo_assets',
  key: 'heraldo-assets',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { updated: 'Asset saved' },
})

export const folders = [
  { value: 'general', label: 'General' },
  { value: 'logos', label: 'Logos' },
  { value: 'banners', label: 'Banners' },
  { value: 'icons', label: 'Icons' },
  { value: 'photos', label: 'Photos' },
  { value: 'documents', label: 'Documents' },
]

/** What mail programs show, and what people save from an email. */
export const acceptedFiles = 'image/png,image/jpeg,image/gif,image/webp,application/pdf'

/** Where anyone can load the file: readers have no account. */
export const publicAddress = ({ storage_path }: Pick<Asset, 'storage_path'>): string =>
  supabase.storage.from(bucket).getPublicUrl(storage_path).data.publicUrl

/**
 * Measures a picture by decoding it in the browser. Files that are not images, and images that
 * cannot be decoded, give null for both sides, so a failed measurement does not stop the upload.
 * Closing the bitmap frees its memory at once.
 */
async function sizeOf(file: File): Promise<{ width: number | null; height: number | null }> {
  const picture = file.type.startsWith('image/')
    ? await createImageBitmap(file).catch(() => undefined)
    : undefined
  const size = { width: picture?.width ?? null, height: picture?.height ?? null }
  picture?.close()
  return size
}

export const uploadAsset = (workspaceId: string, file: File, folder: string) =>
  write({
    run: async () => {
      // Checked before anything is sent, so a refused file leaves neither a stored file nor a row.
      // The type must match an entry exactly; a file whose type the browser does not know is
      // refused too.
      if (!acceptedFiles.split(',').includes(file.type)) {
        throw new BackendError(
          'invalid',
          'Mail programs show PNG, JPEG, GIF and WebP; PDF files can be linked.',
        )
      }
      // Taken from the type and not from the file name: image/jpeg becomes jpg, application/pdf
      // becomes pdf.
      const extension = file.type.split('/')[1]?.replace('jpeg', 'jpg')
      // The random id keeps two files of the same name apart, as in logos/<id>.png within the
      // folder of the workspace. The original name survives only in the row.
      const storage_path = `${workspaceId}/${folder}/${crypto.randomUUID()}.${extension}`
      dataOf(
        await supabase.storage.from(bucket).upload(storage_path, file, { contentType: file.type }),
      )
      // The spread at the end adds width and height, which are null for a PDF.
      const row = {
        workspace_id: workspaceId,
        file_name: file.name,
        storage_path,
        mime_type: file.type,
        file_size: file.size,
        folder,
        ...(await sizeOf(file)),
      }
      return dataOf(await supabase.from('heraldo_assets').insert(row).select().single()) as Asset
    },
    changes: ['heraldo_assets'],
    success: 'Asset uploaded',
  })

/** The file goes first: a public one without a row could never be found and removed again. */
export const deleteAsset = (asset: Asset) =>
  write({
    run: async () => {
      dataOf(await supabase.storage.from(bucket).remove([asset.storage_path]))
      const reason = 'Readers have a newsletter with this picture, so it stays.'
      await removeRow('heraldo_assets', asset.id, reason)
    },
    changes: ['heraldo_assets'],
    success: 'Asset deleted',
  })
