/*
 * Lists the templates that somebody keeps, loads their slides, and saves or deletes them. The list
 * carries just the first slide of each as a preview, so whoever begins a deck from one calls
 * `readSlides` for the rest. Saving writes the row first and then copies the pictures into the
 * template's own folder, with a second write if that changed an address.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { readList } from '#lib/read.ts'
import type { SlidePlan } from '../model/slide.ts'
import { completeTheme, type DeckTheme } from '../model/theme.ts'
import { withOwnPictures } from './pictures.ts'
import type { Slide } from './slides.ts'

type Json = Row<'deckora_user_templates'>['slides']

const ownTemplates = tableQuery({
  key: ['deckora-user-templates'],
  tables: ['deckora_user_templates'],
  read: async (signal) =>
    dataOf(
      await supabase
        .from('deckora_user_templates')
        // The first slide shows what it is; the others come when it is used.
        .select('id, name, description, category, theme, first:slides->0, created_at')
        .order('created_at', { ascending: false })
        .order('id')
        .limit(100)
        .abortSignal(signal),
    ) ?? [],
})

/** Decks that somebody keeps to begin others with. */
export function useOwnTemplates() {
  const query = useQuery(ownTemplates)
  // Columns that may be null get defaults here, and `slides` holds one slide at most: it is a
  // preview, not the content.
  return {
    query,
    templates: (query.data ?? []).map(({ description, category, theme, first, ...template }) => ({
      ...template,
      description: description ?? '',
      category: category ?? 'custom',
      theme: completeTheme(theme),
      slides: first ? [first as unknown as SlidePlan] : [],
    })),
    readSlides: async (id: string): Promise<SlidePlan[]> => {
      const { slides } = dataOf(
        await supabase.from('deckora_user_templates').select('slides').eq('id', id).single(),
      )!
      // The column is plain JSON, so the cast is a promise to the compiler, not a check of each
      // slide.
      return readList(slides) as SlidePlan[]
    },
    saveAsTemplate: (
      name: string,
      description: string,
      theme: DeckTheme,
      slides: readonly Slide[],
      category = 'custom',
      workspaceId: string,
    ) =>
      write({
        run: async () => {
          // The id is made here because the folder of the pictures is named by it.
          const id = crypto.randomUUID()
          const table = supabase.from('deckora_user_templates')
          // Ids, positions and transitions of the deck's slides are left behind.
          const plans = slides.map(({ elements, background, notes }) => ({
            elements,
            background,
            notes,
          }))
          // The row has to come before the copies: rights to files under this id depend on the
          // template existing. `withOwnPictures` keeps an address that it couldn't copy, so the
          // wrong order would go unnoticed and leave the deck's pictures in the template.
          dataOf(
            await table.insert({
              id,
              name,
              description: description || null,
              category,
              theme: theme as unknown as Json,
              slides: plans as unknown as Json,
            }),
          )
          // Its pictures are its own: those of the deck go when that is deleted.
          const own = await Promise.all(plans.map((plan) => withOwnPictures(plan, id, workspaceId)))
          // Without pictures to copy both texts are equal, and the second write is spared.
          if (JSON.stringify(own) !== JSON.stringify(plans)) {
            dataOf(await table.update({ slides: own as unknown as Json }).eq('id', id))
          }
        },
        changes: ['deckora_user_templates'],
        success: `Template “${name}” saved`,
        failure: 'Failed to save template',
      }),
    deleteTemplate: (id: string) =>
      write({
        run: async () =>
          dataOf(await supabase.from('deckora_user_templates').delete().eq('id', id)),
        changes: ['deckora_user_templates'],
        success: 'Template deleted',
        failure: 'Failed to delete template',
      }),
  }
}
