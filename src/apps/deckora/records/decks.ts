/*
 * Keeps the workspace's decks as a live list and creates, renames, deletes and restores them.
 * Changes go through the list's `change`; deleting only sets `deleted_at`, so a deck can be put
 * back by clearing it. Creating takes two steps in a fixed order: the deck is stored first, then
 * its slides, which need its id for their rows and for the folder of their pictures. If the second
 * step fails, the deck is marked as deleted again.
 */
import { useCallback, useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { keptTable } from '#core/live/keptTable.ts'
import { leaveOut, offerUndo } from '#core/live/offerUndo.ts'
import { changeKeptList, useKeptList } from '#core/live/useKeptList.ts'
import { toast } from '#core/ui/toast.tsx'
import { placed, type SlidePlan } from '../model/slide.ts'
import type { DeckTheme } from '../model/theme.ts'
import { useDeckora } from '../parts/useDeckora.ts'
import { withOwnPictures } from './pictures.ts'
import { keptSlides, newSlide } from './slides.ts'

export type Deck = Row<'deckora_presentations'>
export type DeckChange = Partial<Pick<Deck, 'title' | 'theme'>>

export const keptDecks = keptTable({
  table: 'deckora_presentations',
  scope: 'workspace_id',
  fields: ['title', 'theme', 'deleted_at'],
  parts: { theme: 2 },
  latestWins: ['theme', 'theme.*', 'deleted_at'],
  hiddenBy: 'deleted_at',
  order: (a, b) => (a.created_at < b.created_at ? 1 : a.created_at > b.created_at ? -1 : 0),
})

/** What a deck begins with. */
export interface DeckStart {
  title: string
  theme?: DeckTheme
  slides?: readonly SlidePlan[]
  /** For slides whose pictures are still to be put into the deck's folder. */
  slidesFor?: (deckId: string, workspaceId: string) => Promise<readonly SlidePlan[]>
}

/** The workspace's decks, the newest first, and all that can be done to them. */
export function useDecks() {
  const { workspaceId, userId } = useDeckora()
  const list = useKeptList(keptDecks, workspaceId)
  const { change } = list
  // `list.rows` still holds deleted decks, which `deckOf` relies on; only this view leaves them
  // out.
  const decks = useMemo(() => list.rows.filter(({ deleted_at }) => !deleted_at), [list.rows])
  const updateDeck = useCallback(
    (id: string, fields: DeckChange) => change({ changed: new Map([[id, fields]]) }),
    [change],
  )
  const createDeck = async ({
    title,
    theme,
    slides = [],
    slidesFor,
  }: DeckStart): Promise<string> => {
    const now = new Date().toISOString()
    // A title of nothing but spaces becomes "Untitled presentation", and a long one is cut at 300
    // characters.
    const deck: Deck = {
      id: crypto.randomUUID(),
      workspace_id: workspaceId,
      title: title.trim().slice(0, 300) || 'Untitled presentation',
      theme: (theme ?? null) as Deck['theme'],
      deleted_at: null,
      created_by: userId || null,
      created_at: now,
      updated_at: now,
    }
    // Shown only if storing the deck takes longer than three seconds; the `finally` below cancels
    // it on success and on failure.
    const waiting = setTimeout(
      () => toast.info('The presentation opens as soon as there is a connection.'),
      3000,
    )
    try {
      await leaveOut(() => change({ added: [deck] })).stored
    } finally {
      clearTimeout(waiting)
    }
    try {
      // `slidesFor` takes precedence over `slides`, and its result is used as it comes: it has to
      // put the pictures into the deck's folder itself.
      const own = slidesFor
        ? await slidesFor(deck.id, workspaceId)
        : await Promise.all(slides.map((slide) => withOwnPictures(slide, deck.id, workspaceId)))
      // The place in the list becomes the position, counted from 0.
      const added = own.map(({ elements, background, notes, transition }, position) =>
        newSlide(deck.id, position, {
          elements: placed(elements),
          background: background ?? null,
          notes: notes ?? '',
          transition: transition ?? 'none',
        }),
      )
      await leaveOut(() => changeKeptList(keptSlides, userId, deck.id, { added })).stored
    } catch (error) {
      // An empty deck would look like one whose slides were lost.
      const deleted_at = new Date().toISOString()
      // This isn't waited for, and the caller gets the original error either way.
      leaveOut(() => change({ changed: new Map([[deck.id, { deleted_at }]]) }))
      throw error
    }
    return deck.id
  }
  return {
    list,
    query: list.query,
    decks,
    /** Also those that somebody deleted: they can come back for a day. */
    deckOf: (id: string) => list.rows.find((deck) => deck.id === id),
    updateDeck,
    createDeck,
    deleteDeck({ id, title }: Deck) {
      const { undo } = change({
        changed: new Map([[id, { deleted_at: new Date().toISOString() }]]),
      })
      offerUndo(`“${title}” deleted`, undo)
    },
    putBack: (id: string) => change({ changed: new Map([[id, { deleted_at: null }]]) }),
  }
}
