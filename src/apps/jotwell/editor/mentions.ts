import type { Editor } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'
import { FilePlus, FileText } from 'lucide-react'
import type { TextAction } from '#core/richText/kit.ts'
import { matchesSearch } from '#lib/text.ts'
import type { Page } from '../pages/pageTree.ts'

/** Gives nothing where the page could not be made. */
type CreatePage = (title: string) => Promise<Page | null>

/** As many as can be taken in while writing. */
const most = 8

const mention = (pageId: string) => [
  { type: 'pageMention', attrs: { pageId } },
  { type: 'text', text: ' ' },
]

/** Makes the page while its writer types on, and puts the mention where it was asked for. */
async function mentionNew(editor: Editor, title: string, create: CreatePage) {
  let place = editor.state.selection.from
  const follow = ({ transaction }: { transaction: Transaction }) => {
    place = transaction.mapping.map(place, -1)
  }
  editor.on('transaction', follow)
  const page = await create(title)
  editor.off('transaction', follow)
  if (editor.isDestroyed) return
  editor.commands.insertContentAt(
    place,
    page ? mention(page.id) : [{ type: 'text', text: title }],
    {
      updateSelection: false,
    },
  )
}

/** The pages that a writer may mean, those first whose name begins as typed. */
export function mentionsOf(
  pages: readonly Page[],
  typed: string,
  create?: CreatePage,
): TextAction[] {
  const wanted = typed.toLowerCase()
  const isNamed = ({ title }: Page) => title.toLowerCase().startsWith(wanted)
  const found = pages
    .filter(({ title, archived_at }) => !archived_at && matchesSearch(typed, [title]))
    .sort((a, b) => Number(isNamed(b)) - Number(isNamed(a)))
    .slice(0, most)
    .map(
      ({ id, title }): TextAction => ({
        label: title || 'Untitled',
        icon: FileText,
        makes: 'pageMention',
        run: (editor) => editor.chain().focus().insertContent(mention(id)).run(),
      }),
    )
  const isNew = typed && !pages.some(({ title }) => title.toLowerCase() === wanted)
  if (!create || !isNew) return found
  const add: TextAction = {
    label: `New page “${typed}”`,
    icon: FilePlus,
    makes: 'pageMention',
    run: (editor) => void mentionNew(editor, typed, create),
  }
  return [...found, add]
}
