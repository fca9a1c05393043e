/*
 * Lists the workspace's snippets with their category, block type, text and use count, and opens
 * the dialog for adding or editing. The register is defined once for the module, and the component
 * supplies the workspace and the right to edit. The block column takes its labels from the full
 * list of block types, including those the dialog does not offer.
 */
import { Puzzle, Star } from 'lucide-react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { blockTypes } from '#lib/marketing/emailBlocks.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { type Snippet, snippets } from '../records/content.ts'
import { SnippetDialog } from './SnippetDialog.tsx'
import { snippetCategories, snippetText } from './snippetLooks.ts'

const register = defineRegister<Snippet>({
  id: 'snippet',
  noun: 'snippet',
  icon: Puzzle,
  hint: 'Pieces that come back: a footer, an offer, a greeting. Put them into any campaign.',
  records: snippets,
  fields: [
    { key: 'name', label: 'Name' },
    { key: 'category', label: 'Category', kind: 'choice', choices: snippetCategories, width: 130 },
    {
      key: 'block_type',
      label: 'Block',
      kind: 'choice',
      choices: blockTypes.map(({ type, label }) => ({ value: type, label })),
      width: 120,
    },
    { key: 'content', label: 'Says', cell: ({ content }) => snippetText(content) },
    { key: 'usage_count', label: 'Used', kind: 'number', width: 80 },
  ],
  actions: ({ id, is_favorite }) => [
    {
      id: `snippet.favorite.${id}`,
      label: is_favorite ? 'No longer a favourite' : 'Favourite',
      icon: Star,
      // Flips the flag from the state the row shows and sends no other column.
      run: () => snippets.update({ id, is_favorite: !is_favorite }),
    },
  ],
})

/**
 * The dialog waits for a workspace id, because a snippet is saved under one. An undefined snippet
 * means a new one.
 */
export default function SnippetList() {
  const { workspaceId, canEdit } = useMarketing()
  return (
    <RegisterView
      register={register}
      scopeId={workspaceId}
      canEdit={canEdit}
      dialog={(snippet, close) =>
        workspaceId && <SnippetDialog workspaceId={workspaceId} snippet={snippet} onClose={close} />
      }
    />
  )
}
