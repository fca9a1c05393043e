import { useRef } from 'react'
import { toast } from '#core/ui/toast.tsx'
import { importPage } from './markdownFiles.ts'
import { useJotwell } from './useJotwell.ts'

/** Makes pages from chosen Markdown files, below a page or at the top. The field has to be on the screen. */
export function useMarkdownImport(parentId: string | null = null) {
  const { tree, open } = useJotwell()
  const field = useRef<HTMLInputElement>(null)
  const read = async (files: readonly File[]) => {
    let first: string | undefined
    // One after another, so that they stand in their order.
    for (const file of files) {
      try {
        const page = await importPage(await file.text(), tree.createPage, parentId)
        first ??= page?.id
      } catch {
        toast.error(`${file.name} can’t be read`)
      }
    }
    if (first) open(first)
  }
  return {
    chooseFiles: () => field.current?.click(),
    fileField: (
      <input
        ref={field}
        type="file"
        accept=".md,.markdown,.txt"
        aria-label="Markdown files"
        multiple
        hidden
        onChange={(event) => {
          void read([...(event.target.files ?? [])])
          event.target.value = ''
        }}
      />
    ),
  }
}
