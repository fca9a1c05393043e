import { saveFile } from '#core/files/saveFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { plural } from '#lib/text.ts'
import type { EquityDocument } from '../../../records/documents.ts'
import { withCurrentFile } from './currentFile.ts'
import { downloadFiles } from './storedFiles.ts'

/** As many as fit into the memory of a small machine, where each may have 50 MB. */
const mostZipped = 50

export const zipName = (companyName: string | null | undefined): string =>
  `${(companyName || 'data-room').replace(/[^A-Za-z0-9_-]+/g, '-')}-documents.zip`

/** Names in an archive, where a second one of a name gets its file's place in front. */
export function archiveNames(files: readonly { name: string; position: number }[]): string[] {
  const used = new Set<string>()
  return files.map(({ name, position }) => {
    // A path in a name would lead out of the folder that the archive is opened in.
    const plain = name.replace(/[\\/]/g, '_')
    const free = used.has(plain) ? `${position}-${plain}` : plain
    used.add(free)
    return free
  })
}

/** Hands the selected documents' files over as one archive. */
export async function zipDocuments(
  selected: readonly EquityDocument[],
  companyName: string,
): Promise<void> {
  const stored = selected.filter(({ file_url }) => file_url)
  if (stored.length === 0) {
    toast.error('None of the selected documents have stored files.')
    return
  }
  const taken = stored.slice(0, mostZipped)
  if (taken.length < stored.length) {
    toast.warning(`Zipping the first ${taken.length} of ${stored.length} files.`)
  }
  try {
    const [{ zip }, files] = await Promise.all([
      import('fflate'),
      Promise.all(taken.map(withCurrentFile)).then(downloadFiles),
    ])
    if (files.length === 0) {
      toast.error('Could not download the selected files — try again.')
      return
    }
    const names = archiveNames(
      files.map(({ file, document, position }) => ({
        name: file.name || `${document.title}.bin`,
        position,
      })),
    )
    const contents = await Promise.all(
      files.map(
        async ({ file }, i) => [names[i]!, new Uint8Array(await file.arrayBuffer())] as const,
      ),
    )
    const archive = await new Promise<Uint8Array<ArrayBuffer>>((resolve, reject) =>
      // Papers are packed already: packing them again costs time and saves nothing.
      zip(Object.fromEntries(contents), { level: 0 }, (error, data) =>
        error ? reject(error) : resolve(data as Uint8Array<ArrayBuffer>),
      ),
    )
    saveFile(zipName(companyName), new Blob([archive], { type: 'application/zip' }))
    const missing = taken.length - files.length
    if (missing > 0) toast.warning(`${plural(missing, 'file')} couldn't be included.`)
    else toast.success(`${plural(files.length, 'file')} zipped`)
  } catch (error) {
    toast.error((error instanceof Error && error.message) || 'Could not build the zip.')
  }
}
