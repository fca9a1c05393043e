import { toast } from '#core/ui/toast.tsx'
import { s3Bucket } from './s3Bucket.ts'
import { resolveStorageSource } from './storageObjects.ts'

/** Opens a stored file in a window of its own; one of our own store is signed first. */
export async function openFile(
  address: string,
  { name, failure = 'The file could not be opened.' }: { name?: string; failure?: string } = {},
): Promise<void> {
  const { resolved: file } = resolveStorageSource({ url: address })
  let url: string | undefined = address
  if (file) {
    const { data, error } = await s3Bucket(file.app, file.workspaceId).createSignedUrl(
      file.key,
      3600,
      name,
    )
    if (!data?.signedUrl) {
      toast.error(failure, { description: error?.message })
      return
    }
    url = data.signedUrl
  }
  // The address comes from a record, and so from other people: it must not run as a script.
  if (/^https?:$/.test(URL.parse(url)?.protocol ?? '')) window.open(url, '_blank', 'noopener')
  else toast.error('This document has no file that can be opened.')
}
