import type { Editor } from '@tiptap/core'
import { FilePlus, FileText } from 'lucide-react'
import type { TextAction } from '#core/richText/kit.ts'
import { matchesSearch } from '#lib/text.ts'
import type { Page } from '../pages/pageTree.ts'

/** As many as can be taken in while writing. */
const most = 8

function mention(editor: Editor, pageId: string) {
  const node = { type: 'pageMention', attrs: { pageId } }
  editor
    .chain()
    .focus()
    .insertContent([node, { type: 'text', text: ' ' }])
    .run()
}

/** The pages that a writer may mean, those first whose name begins as typed. */
export function mentionsOf(
  pages: readonly Page[],
  typed: string,
  create?: (title: string) => Promise<Page | null>,
): TextAction[] {
  const wanted = typed.toLowerCase()
  const isNamed = ({ title }: Page) => title.toLowerCase().startsWith(wanted)
  const found = pages
    .filter(({ title, archived_at }) => !archived_at && matchesSearch(typed, [title]))
    .sort((a, b) => Number(isNamed(b)) - Number(isNamed(a)))
    .slice(0, most)
    .map(
      ({ id, title }): TextAction => ({
        label: title,
        icon: FileText,
        makes: 'pageMention',
        run: (editor) => mention(editor, id),
      }),
    )
  const isNew = typed && !pages.some(({ title }) => title.toLowerCase() === wanted)
  if (!create || !isNew) return found
  const add: TextAction = {
    label: `New page “${typed}”`,
    icon: FilePlus,
    makes: 'pageMention',
    run: async (editor) => {
      const page = await create(typed)
      if (page && !editor.isDestroyed) mention(editor, page.id)
    },
  }
  return [...found, add]
}
