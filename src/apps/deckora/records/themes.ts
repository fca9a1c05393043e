/*
 * Lists the themes that somebody keeps, and saves or deletes them. Only colours and fonts are
 * stored, in a column each; `completeTheme` makes a whole theme of them when they are read.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { completeTheme, type DeckTheme } from '../model/theme.ts'

type Json = Row<'deckora_themes'>['colors']

const ownThemes = tableQuery({
  key: ['deckora-themes'],
  tables: ['deckora_themes'],
  // Sorted by name, with `id` to keep themes of the same name in a steady order. No more than 200
  // are read.
  read: async (signal) =>
    dataOf(
      await supabase
        .from('deckora_themes')
        .select('id, name, colors, fonts')
        .order('name')
        .order('id')
        .limit(200)
        .abortSignal(signal),
    ) ?? [],
})

/** Themes that somebody keeps for their next decks. */
export function useOwnThemes() {
  // The list is empty while loading and after a failed read as well, so an empty one doesn't prove
  // that there are no themes.
  const { data = [] } = useQuery(ownThemes)
  return {
    themes: data.map(({ id, name, colors, fonts }) => ({
      id,
      name,
      theme: completeTheme({ colors, fonts }),
    })),
    // Takes a whole theme but picks out the two stored parts; anything else in it isn't kept.
    saveTheme: (name: string, { colors, fonts }: DeckTheme) =>
      write({
        run: async () =>
          dataOf(
            await supabase
              .from('deckora_themes')
              .insert({ name, colors: colors as Json, fonts: fonts as Json }),
          ),
        changes: ['deckora_themes'],
        success: 'Theme saved',
        failure: 'Failed to save theme',
      }),
    deleteTheme: (id: string) =>
      write({
        run: async () => dataOf(await supabase.from('deckora_themes').delete().eq('id', id)),
        changes: ['deckora_themes'],
        failure: 'Failed to delete theme',
      }),
  }
}
