/*
 * Adds two groups to the palette, one matching names and one matching contract texts, each with
 * its own database search and results that open a place.
 */
import { FileText, LayoutTemplate, Library } from 'lucide-react'
import { callDatabase } from '#core/data/functions.ts'
import { useFinder } from '#core/ui/finders.ts'

/**
 * Keyed by the `kind` that `pactora_find` returns; a kind added there needs an entry here, as the
 * cast below hides a gap.
 */
const kinds = {
  contract: { icon: FileText, place: 'contracts' },
  template: { icon: LayoutTemplate, place: 'templates' },
  clause: { icon: Library, place: 'clauses' },
} as const

/** Lets the palette find contracts, templates and clauses by their names, and contracts by their words. */
export function useContractFinders(
  workspaceId: string | undefined,
  open: (place: string) => void,
): void {
  useFinder({
    group: 'Contracts, templates and clauses',
    find: async (words) => {
      // Letters count across the words: "a b" passes with two, "a" finds nothing.
      if (!workspaceId || words.join('').length < 2) return []
      const found = await callDatabase('pactora_find', {
        p_workspace_id: workspaceId,
        p_words: words,
      })
      return found.map(({ kind, id, title, detail }) => {
        const { icon, place } = kinds[kind as keyof typeof kinds]
        return { id, label: title, detail, icon, run: () => open(`${place}/${id}`) }
      })
    },
  })
  useFinder({
    group: 'In the texts of contracts',
    find: async (words) => {
      if (!workspaceId || words.join('').length < 3) return []
      const found = await callDatabase('pactora_find_texts', {
        p_workspace_id: workspaceId,
        p_words: words,
      })
      // The suffix keeps this id apart from the same contract's id in the first group.
      return found.map(({ id, title, excerpt }) => ({
        id: `${id} text`,
        label: title,
        detail: excerpt,
        icon: FileText,
        run: () => open(`contracts/${id}/text`),
      }))
    },
  })
}
