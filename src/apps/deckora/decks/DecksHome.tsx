/*
 * Lists the workspace's presentations as cards with a picture of the first slide, and offers the
 * ways to make, copy and delete them. Decks and covers come from two separate queries, so the list
 * can stand before its pictures arrive. The toolbar commands just set which dialog is open.
 * Choosing a template and duplicating both go through createDeck and then open the new deck by the
 * id it returns. Import and the AI wizard are loaded as separate modules and get no more from here
 * than a way to close.
 */
import { useQuery } from '@tanstack/react-query'
import { Copy, FileUp, Plus, Presentation, SearchX, Sparkles, Trash2 } from 'lucide-react'
import { Suspense, useMemo, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { useFonts } from '#core/fonts/fonts.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { keptRows } from '#core/live/useKeptList.ts'
import { PictureContext } from '#core/stage/picture/Picture.tsx'
import { usePeople } from '#core/talk/usePeople.ts'
import { AppErrorBoundary } from '#core/ui/AppErrorBoundary.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useListState } from '#core/ui/keptInList.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import { Page, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { useNear } from '#core/ui/useNear.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { matchesSearch } from '#lib/text.ts'
import { ScaledSlide, SlideDrawing } from '../elements/SlideDrawing.tsx'
import { slideFonts } from '../elements/slideFonts.ts'
import { completeTheme } from '../model/theme.ts'
import { useDeckora } from '../parts/useDeckora.ts'
import { type Deck, useDecks } from '../records/decks.ts'
import { useSlidePicture } from '../records/pictures.ts'
import { keptSlides, type Slide } from '../records/slides.ts'
import { DeckoraTemplateGallery } from '../templates/DeckoraTemplateGallery.tsx'

/**
 * The module has a named export, so it is wrapped as the default one. The dynamic import keeps the
 * dialog's code out of this page's own bundle, and Suspense below covers the wait for it.
 */
const NewDeckImport = lazyView(async () => ({
  default: (await import('../dialogs/ImportDialog.tsx')).NewDeckImport,
}))
const DeckWizard = lazyView(async () => ({
  default: (await import('../ai/DeckWizard.tsx')).DeckWizard,
}))

/**
 * Shared by the loading placeholders and the real list, so the columns do not jump when the decks
 * arrive. At 900 pixels three columns of at least 256 fit with two gaps of 12, and each grows to
 * 292. The min with 100% keeps a column from sticking out where there is less room than 16rem.
 */
const cards = 'grid grid-cols-[repeat(auto-fill,minmax(min(100%,16rem),1fr))] gap-3'

/** As many as the database reads at once, the decks changed last first. */
const mostCovers = 300

/** The first slide of each deck. */
const coversOf = (workspaceId: string) =>
  tableQuery({
    key: ['deckora-covers', workspaceId],
    tables: ['deckora_slides', 'deckora_presentations'],
    read: async (signal) => {
      // The signal is passed on, so a query that is cancelled also ends its request.
      const call = supabase.rpc('deckora_covers', { p_workspace_id: workspaceId })
      const slides = (dataOf(await call.abortSignal(signal)) ?? []) as unknown as Slide[]
      // Keyed by deck, so that a card finds its cover without a search. A deck without slides has
      // no entry.
      return new Map(slides.map((slide) => [slide.presentation_id, slide]))
    },
  })

/** All presentations of the workspace. */
export function DecksHome() {
  const { open } = useFrame()
  const { canEdit, userId, workspaceId } = useDeckora()
  const { decks, query, createDeck, deleteDeck } = useDecks()
  const covers = useQuery(coversOf(workspaceId))
  // The memo hands useFonts the same result until the covers change, and not a new one at every
  // render. Until they arrive there are no slides to take fonts from.
  useFonts(useMemo(() => slideFonts(covers.data?.values() ?? []), [covers.data]))
  const [search, setSearch] = useListState('search', '')
  // One state for the three dialogs, so no two can be open together. Undefined means that none is.
  const [dialog, setDialog] = useState<'new' | 'import' | 'wizard'>()
  // Asks for the makers of all decks and not just of those shown, so typing in the search does not
  // change who is asked for.
  const personOf = usePeople(decks.map(({ created_by }) => created_by))
  // The search looks at titles alone. The unfiltered decks are still needed below, to tell an
  // empty workspace from a search without hits.
  const shown = decks.filter(({ title }) => matchesSearch(search, [title]))
  const close = () => setDialog(undefined)

  // The same object serves the registered command and the button in the toolbar, so label, icon
  // and action cannot drift apart. It also stands in the empty list.
  const add: Command = {
    id: 'deck.add',
    label: 'New presentation',
    icon: Plus,
    shortcut: '⌘N',
    available: canEdit,
    run: () => setDialog('new'),
  }
  const bring: Command = {
    id: 'deck.import',
    label: 'Import PowerPoint',
    icon: FileUp,
    available: canEdit,
    run: () => setDialog('import'),
  }
  const write: Command = {
    id: 'deck.wizard',
    label: 'Write with AI',
    icon: Sparkles,
    available: canEdit,
    run: () => setDialog('wizard'),
  }
  useCommands([add, bring, write])
  // Copies a deck in three steps that each need the one before: get the slides, create the deck
  // with them, open it by its new id. If the slides cannot be read, the function stops there and
  // no half-filled copy is made. A title 'Sales' becomes 'Sales (Copy)', and a copy of that gets
  // the suffix again.
  const duplicate = async ({ id, title, theme }: Deck) => {
    // Uses the same query as the prefetch on the title button, so slides that are already cached
    // and still fresh need no second request.
    const slides = await queryClient.fetchQuery(keptRows(keptSlides, userId, id))
    const copy = await createDeck({ title: `${title} (Copy)`, theme: completeTheme(theme), slides })
    open(`decks/${copy}`)
  }
  // The deck's id is part of each command's id, because every card has its own pair and they must
  // not be mixed up.
  const commandsOf = (deck: Deck): Command[] =>
    canEdit
      ? [
          {
            id: `deck.copy.${deck.id}`,
            label: 'Duplicate',
            icon: Copy,
            run: () => duplicate(deck),
          },
          {
            id: `deck.delete.${deck.id}`,
            label: 'Delete',
            icon: Trash2,
            destructive: true,
            run: () => deleteDeck(deck),
          },
        ]
      : []
  // The filtered list replaces the data just after loading, so QueryView can tell loading from
  // empty. PictureContext goes around the covers and the template gallery, as it supplies the hook
  // for slide pictures to what is drawn inside.
  return (
    <Page>
      <Toolbar>
        <SearchField label="Search presentations" value={search} onValueChange={setSearch} />
        {canEdit && (
          <span className="ml-auto flex flex-wrap gap-2">
            <CommandButton command={write} variant="outline" />
            <CommandButton command={bring} variant="outline" />
            <CommandButton command={add} variant="default" />
          </span>
        )}
      </Toolbar>
      <PictureContext value={useSlidePicture}>
        <QueryView
          query={{ ...query, data: query.data && shown }}
          failure="The presentations could not be loaded."
          loading={
            <div className={cards}>
              {[0, 1, 2, 3].map((i) => (
                <Skeleton key={i} className="h-56 rounded-xl" />
              ))}
            </div>
          }
          empty={
            decks.length > 0 ? (
              <EmptyState icon={SearchX} title="No presentations found" />
            ) : (
              <EmptyState
                isSecondOffer
                icon={Presentation}
                title="No presentations yet"
                description={
                  canEdit
                    ? 'Begin with a template, bring in a PowerPoint file, or describe your talk.'
                    : 'Presentations that colleagues make will stand here.'
                }
                command={canEdit && add}
              />
            )
          }
        >
          {(rows) => (
            <ul className={cards}>
              {rows.map((deck) => {
                // Undefined while the covers load, for a deck without slides, and for one beyond
                // the number that is read at once.
                const cover = covers.data?.get(deck.id)
                const maker = deck.created_by === userId ? 'You' : personOf(deck.created_by).name
                // 'No slides yet' may be said just when the covers are known to be complete. With
                // 12 covers, a deck that has none is empty; with 300 the list may have been cut
                // off, so nothing is claimed. While loading, the size falls back to 300, which
                // gives the same silence. The title button stretches over the whole card through
                // its after element, and the menu needs its z-10 to stay clickable above that.
                return (
                  <li key={deck.id}>
                    <Card interactive className="relative flex h-full flex-col overflow-hidden p-0">
                      <Cover
                        slide={cover}
                        isEmpty={!cover && (covers.data?.size ?? mostCovers) < mostCovers}
                      />
                      <div className="flex items-start gap-2 p-3">
                        <div className="min-w-0 flex-1">
                          <button
                            type="button"
                            // A long deck has arrived by the time that the button is up.
                            onPointerDown={() =>
                              void queryClient.prefetchQuery(keptRows(keptSlides, userId, deck.id))
                            }
                            onClick={() => open(`decks/${deck.id}`)}
                            className="block max-w-full truncate text-left font-medium after:absolute after:inset-0"
                          >
                            {deck.title}
                          </button>
                          <p className="mt-0.5 truncate text-muted-foreground text-xs">
                            {maker} · {timeAgo(cover?.updated_at ?? deck.updated_at, new Date())}
                          </p>
                        </div>
                        {canEdit && (
                          <CommandMenu
                            commands={commandsOf(deck)}
                            label={`More for ${deck.title}`}
                            className="relative z-10"
                          />
                        )}
                      </div>
                    </Card>
                  </li>
                )
              })}
            </ul>
          )}
        </QueryView>
        {dialog === 'new' && (
          <Dialog open size="xl" onOpenChange={close} title="New presentation">
            <DialogBody className="pb-5">
              <DeckoraTemplateGallery
                onChoose={async ({ name, theme, slides }) => {
                  // Closes first, so the gallery is gone while the deck is being created and
                  // cannot be chosen from twice.
                  close()
                  open(`decks/${await createDeck({ title: name, theme, slides })}`)
                }}
              />
            </DialogBody>
          </Dialog>
        )}
      </PictureContext>
      <AppErrorBoundary>
        <Suspense>
          {dialog === 'import' && <NewDeckImport onClose={close} />}
          {dialog === 'wizard' && <DeckWizard onClose={close} />}
        </Suspense>
      </AppErrorBoundary>
    </Page>
  )
}

/** A deck's first slide, drawn once it comes near the screen. */
function Cover({ slide, isEmpty }: { slide: Slide | undefined; isEmpty: boolean }) {
  // The ref sits on the outer box, which is there from the start. The slide's frame is drawn too,
  // and just the costly drawing waits until the box is near.
  const [place, isNear] = useNear()
  return (
    <div ref={place} className="relative border-b bg-muted/50">
      <ScaledSlide className="w-full">
        {slide && isNear && <SlideDrawing slide={slide} />}
      </ScaledSlide>
      {isEmpty && (
        <p className="absolute inset-0 grid place-items-center text-muted-foreground text-xs">
          No slides yet
        </p>
      )}
    </div>
  )
}
