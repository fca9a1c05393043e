import { useRef } from 'react'
import { guardClose } from '#core/desktop/closeGuards.ts'
import { mediaStore } from '#core/richText/blocks/media/uploads.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { toast } from '#core/ui/toast.tsx'
import { importFiles } from './importFiles.ts'
import { addPageReferences } from './references/pageReferences.ts'
import { useJotwell } from './useJotwell.ts'

/** Asks before a window closes that still brings files in. Ends with the returned function. */
function holdWindow(): () => void {
  const hold = (event: BeforeUnloadEvent) => event.preventDefault()
  window.addEventListener('beforeunload', hold)
  const free = guardClose(() =>
    confirm({
      title: 'Stop the import?',
      description: 'Pages are still being made from your files. The rest would be left out.',
      confirmLabel: 'Stop and close',
      cancelLabel: 'Go on',
    }),
  )
  return () => {
    window.removeEventListener('beforeunload', hold)
    free()
  }
}

const pictures = 'image/png,image/jpeg,image/gif,image/webp,image/avif'

/** Makes pages from chosen Markdown files, below a page or at the top. The fields have to be on the screen. */
export function useMarkdownImport(parentId: string | null = null) {
  const { tree, open, workspaceId } = useJotwell()
  const files = useRef<HTMLInputElement>(null)
  const folder = useRef<HTMLInputElement>(null)
  const read = async (chosen: readonly File[]) => {
    const count = chosen.filter(({ name }) => /\.(md|markdown|txt)$/i.test(name)).length
    if (!workspaceId || count === 0) {
      if (chosen.length > 0) toast.error('There is no Markdown file among these')
      return
    }
    const words = count === 1 ? 'page' : 'pages'
    const id = toast.loading(`Importing ${count} ${words}…`)
    const free = holdWindow()
    const began = location.href
    try {
      const { first, failed } = await importFiles(chosen, {
        tree,
        parentId,
        addPicture: mediaStore(workspaceId).addPicture,
        onLinks: (documents) => addPageReferences(workspaceId, documents),
        onProgress: (done, all) => toast.loading(`${done} of ${all} ${words} imported…`, { id }),
      })
      if (failed.length > 0) {
        const names = failed.slice(0, 3).join(', ')
        const description = failed.length > 3 ? `${names} and ${failed.length - 3} more` : names
        toast.error(`${failed.length} of ${count} files were not imported`, { id, description })
      } else toast.success(`${count} ${words} imported`, { id })
      // Whoever went on to another page meanwhile stays there.
      if (first && location.href === began) open(first)
    } finally {
      free()
    }
  }
  const field = (isFolder: boolean) => (
    <input
      ref={isFolder ? folder : files}
      type="file"
      accept={`.md,.markdown,.txt,${pictures}`}
      aria-label={isFolder ? 'Folder of Markdown files' : 'Markdown files'}
      webkitdirectory={isFolder ? '' : undefined}
      multiple
      hidden
      onChange={(event) => {
        void read([...(event.target.files ?? [])])
        event.target.value = ''
      }}
    />
  )
  return {
    chooseFiles: () => files.current?.click(),
    /** With its subfolders, so that links and pictures are found. */
    chooseFolder: () => folder.current?.click(),
    fileField: (
      <>
        {field(false)}
        {field(true)}
      </>
    ),
  }
}
