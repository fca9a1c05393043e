/*
 * Puts the whole editor for one deck together: header, slide list, canvas, notes, side panels,
 * dialogs and the presentation. useDeckControl turns the deck's row into a control, which is
 * shared through DeckContext, so that the parts below read and change the same deck and selection.
 * What is merely shown or hidden, such as the panel, the grid or the dialog, is state of the
 * editor itself. Presence runs beside this: the reader's slide and selection go out, and those of
 * colleagues come back as avatars, frames and pointers.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { useFonts } from '#core/fonts/fonts.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { useUndoKey } from '#core/live/offerUndo.ts'
import { PointerLayer } from '#core/stage/PointerLayer.tsx'
import { PictureContext } from '#core/stage/picture/Picture.tsx'
import { usePointers } from '#core/stage/usePointers.ts'
import { useValue } from '#core/stage/value.ts'
import { toBoard } from '#core/stage/view.ts'
import { usePresence } from '#core/talk/presence.ts'
import { cn } from '#core/ui/cn.ts'
import { LiveRegionAnnouncer } from '#core/ui/LiveRegionAnnouncer.tsx'
import { ContextMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { CardGallery, cardDragType, dropCard } from '../cards/CardGallery.tsx'
import { CommentPins, CommentsPanel } from '../comments/CommentsPanel.tsx'
import { slideFonts } from '../elements/slideFonts.ts'
import { layoutOf } from '../model/layouts.ts'
import { PropertiesPanel } from '../panels/PropertiesPanel.tsx'
import { CanvasErrorBoundary } from '../parts/CanvasErrorBoundary.tsx'
import { PresentationMode } from '../presenting/PresentationMode.tsx'
import { useDeckComments } from '../records/comments.ts'
import type { Deck } from '../records/decks.ts'
import { useSlidePicture } from '../records/pictures.ts'
import { CropDialog } from './CropDialog.tsx'
import { DeckContext, inTheme, useDeck } from './deckControl.ts'
import { drawingTool, isDrawn, isMet, openDrawing } from './drawing.tsx'
import { type DialogId, EditorDialogs } from './EditorDialogs.tsx'
import { EditorHeader } from './EditorHeader.tsx'
import {
  addGif,
  addPictures,
  choosePictures,
  replacePicture,
  setBackgroundPicture,
} from './editorPictures.ts'
import { InsertBar } from './InsertBar.tsx'
import { SlideList } from './SlideList.tsx'
import { SlideSorter } from './SlideSorter.tsx'
import { SlideStage } from './SlideStage.tsx'
import { SpeakerNotesPanel } from './SpeakerNotesPanel.tsx'
import { useDeckControl } from './useDeckControl.ts'
import { selectionCommands, useEditorKeys } from './useEditorKeys.ts'

/**
 * Undefined means that no panel is open.
 */
export type SidePanel = 'properties' | 'comments' | 'cards' | undefined

/**
 * What each person tells the others about themselves while the deck is open.
 */
interface Facts {
  slideId: string
  slideIndex: number
  selectedElementIds: readonly string[]
}
/**
 * Stands in until the first slide is known and the effect in Editor sends the real facts.
 */
const noFacts: Facts = { slideId: '', slideIndex: 0, selectedElementIds: [] }

/** A deck with everything that people do to it. */
export function DeckEditor({ deck }: { deck: Deck }) {
  // Editor is a component of its own, so that it renders below both providers. The picture hook is
  // handed on as a function and called by whoever shows a picture.
  return (
    <LiveRegionAnnouncer>
      <PictureContext value={useSlidePicture}>
        <Editor deck={deck} />
      </PictureContext>
    </LiveRegionAnnouncer>
  )
}

/**
 * Holds the editor's state and joins the control, comments, presence and keys to the parts on the
 * screen.
 */
function Editor({ deck: row }: { deck: Deck }) {
  const { detail } = useFrame()
  // Passed as a function, so that later renders keep the drawing that the first one opened.
  const [drawing] = useState(openDrawing)
  // Judged by the window's width when the editor opens; a later change of width leaves the panel
  // as it is.
  const [side, setSide] = useState<SidePanel>(innerWidth > 1100 ? 'properties' : undefined)
  const [dialog, setDialog] = useState<DialogId>()
  const [isGrid, setGrid] = useState(false)
  const [isPresented, setPresented] = useState(false)
  const [croppedId, setCroppedId] = useState<string>()
  const canvas = useRef<HTMLDivElement>(null)
  // The first match wins, so a slide named in the frame's detail goes before one in the page's own
  // address: with "?slide=a1" in the detail and "?slide=b2" in the address, a1 is asked for.
  const askedSlide = /[?&]slide=([\w-]+)/.exec(`${detail}${location.search}`)?.[1]
  // Uses control, which is assigned further down. That works because it is called from events,
  // after the render. When no file is chosen, the picture stays.
  const choosePicture = async (id: string) => {
    const [file] = await choosePictures()
    if (file) await replacePicture(control, id, file)
  }
  // The functions given here read control and lists, which exist only once this call has returned.
  // They may therefore be handed over, but insert and erase must not run during the call itself.
  const { control, list, lists, shown } = useDeckControl(row, askedSlide, {
    tool: () =>
      drawingTool(drawing, {
        insert: (element) => control.add([element]),
        erase(points) {
          const elements = lists.slide?.elements ?? []
          // Only drawn elements that the points meet are taken out; texts and pictures under the
          // eraser stay.
          const left = elements.filter((each) => !(isDrawn(each) && isMet(each, points)))
          // Saves nothing when the eraser met nothing. Without a slide both lists are empty, so
          // nothing happens either.
          if (left.length < elements.length) control.setElements(left)
        },
      }),
    onPlaceholder: ({ id }) => void choosePicture(id),
  })
  const { slide, slides, canEdit, theme } = lists
  // This is 0 when there is no slide, but -1 when the current slide is not in the list. The
  // presentation below therefore raises it to at least 0.
  const index = slide ? slides.findIndex(({ id }) => id === slide.id) : 0
  const selected = useValue(control.stage.selected)
  const talk = useDeckComments(row.id)
  // What was said about a slide that is gone waits there for its return.
  const openComments = talk.comments.filter(
    ({ resolved, slide_id }) => !resolved && slides.some(({ id }) => id === slide_id),
  ).length
  const { people, update } = usePresence<Facts>('deckora-', row.id, noFacts)
  // This still includes the reader, who is left out by userId where frames and pointers are drawn.
  const here = people.filter(({ slideId }) => slideId === slide?.id)
  const pointers = usePointers('deckora-pointers-', row.id, people.length)
  const [followedId, setFollowedId] = useState<string>()
  // Undefined when nobody is followed or the followed person has left.
  const theirSlide = people.find(({ userId }) => userId === followedId)?.slideId
  // Follows a colleague from slide to slide. It reacts to their change of slide and not to the
  // reader's, who can look elsewhere until the colleague moves on. A slide that is not in this
  // list gives -1 and is ignored.
  useEffect(() => {
    const at = control.lists().slides.findIndex(({ id }) => id === theirSlide)
    if (at >= 0) control.goTo(at)
  }, [control, theirSlide])
  useUndoKey()
  // Tells the others where the reader is, again after each change of slide, position or selection.
  // At most 50 ids are sent, which keeps the message small after everything on a full slide was
  // selected.
  useEffect(() => {
    if (slide) {
      update({
        slideId: slide.id,
        slideIndex: index,
        selectedElementIds: [...selected].slice(0, 50),
      })
    }
  }, [slide, index, selected, update])
  // The memo keeps the same list of fonts until the slides or the theme change, so that other
  // renders, such as those for presence, don't gather it anew.
  useFonts(useMemo(() => slideFonts(slides, theme), [slides, theme]))
  const present = () => setPresented(true)
  useEditorKeys(control, {
    present,
    // Starts from the newest state, so the key works even if it is handled by a function from an
    // earlier render.
    toggleGrid: () => setGrid((now) => !now),
    // The same key closes the dialog again. If another dialog is open, this one takes its place.
    toggleFind: () => setDialog((now) => (now === 'find' ? undefined : 'find')),
    showShortcuts: () => setDialog('shortcuts'),
  })
  // From the window to the board. With the canvas at 300, 100, an event at 500, 250 lies at 200,
  // 150 within it; toBoard then takes out the view's shift and zoom. Call it only from events on
  // the canvas, as the ref is empty while the grid is shown.
  const pointAt = (event: { clientX: number; clientY: number }) => {
    const box = canvas.current!.getBoundingClientRect()
    return toBoard(control.stage.view.get(), {
      x: event.clientX - box.left,
      y: event.clientY - box.top,
    })
  }
  // Asking for the panel that is already open closes it.
  const toggleSide = (next: SidePanel) => setSide(side === next ? undefined : next)
  // The reader is the last of the people; this is undefined while there are none.
  const own = people.at(-1)?.userId
  // On narrow windows the panel floats over the canvas instead of taking width from it.
  const panelClass =
    'flex w-72 shrink-0 flex-col overflow-y-auto border-l bg-background max-lg:absolute max-lg:inset-y-0 max-lg:right-0 max-lg:z-30 max-lg:shadow-popover'

  // The dialogs and the presentation stand outside the switch between grid and canvas, so they
  // stay when that switches, but inside DeckContext, which they need for the deck. The grid takes
  // the place of the canvas, its notes and the side panels.
  return (
    <DeckContext value={control}>
      <div className="flex min-h-0 flex-1 flex-col">
        <EditorHeader
          people={people}
          side={side}
          onSide={toggleSide}
          onDialog={setDialog}
          onPresent={present}
          isGrid={isGrid}
          onGrid={() => setGrid(!isGrid)}
          openComments={openComments}
          onJumpToSlide={control.goTo}
        />
        {canEdit && !isGrid && (
          <div className="flex h-10 shrink-0 items-center border-b px-2">
            <InsertBar
              drawing={drawing}
              onPicture={async () => addPictures(control, await choosePictures(true))}
              onGif={(address) => void addGif(control, address)}
              onCards={() => toggleSide('cards')}
            />
          </div>
        )}
        <QueryView
          query={{ ...list.query, data: list.query.data && [true] }}
          failure="The slides could not be loaded."
          loading={<Skeleton className="size-full rounded-none" />}
        >
          {() =>
            isGrid ? (
              <SlideSorter onClose={() => setGrid(false)} />
            ) : (
              <div className="relative flex min-h-0 flex-1">
                <SlideList
                  slides={slides}
                  currentIndex={index}
                  canEdit={canEdit}
                  onSelectSlide={control.goTo}
                  onAddSlideWithLayout={({ elements }, at) =>
                    control.addSlides(
                      [inTheme({ elements, background: groundOf(theme.colors.background) }, theme)],
                      at + 1,
                    )
                  }
                  onDeleteSlide={(id) => control.removeSlides([id])}
                  onDuplicateSlide={control.copySlide}
                  onReorderSlide={control.moveSlide}
                />
                <div className="flex min-w-0 flex-1 flex-col">
                  <ContextMenu
                    target={
                      // biome-ignore lint/a11y/noStaticElementInteractions: what is dropped here, the bar above inserts, too
                      <div
                        ref={canvas}
                        className="relative min-h-0 flex-1 overflow-hidden"
                        onPointerMove={(event) =>
                          pointers.move(pointAt(event), control.stage.view.seen())
                        }
                        onContextMenu={(event) => {
                          // A right click on an element outside the selection selects it alone, so
                          // that the menu acts on what was clicked. On a selected element the
                          // selection stays, and the menu acts on all of it; on empty ground
                          // nothing changes.
                          const under = control.stage.elementAt(pointAt(event))
                          if (under && !selected.has(under.id)) control.stage.select([under.id])
                        }}
                        onDragOver={(event) => canEdit && event.preventDefault()}
                        onDrop={(event) => {
                          // Otherwise the browser would open a dropped file in place of the
                          // editor.
                          event.preventDefault()
                          if (!canEdit) return
                          // Dropped things land under the pointer, in the board's coordinates.
                          const at = pointAt(event)
                          // Empty when the drag did not start in the card gallery; then the drop
                          // is taken as files.
                          const card = event.dataTransfer.getData(cardDragType)
                          if (card) dropCard(control, card, at)
                          else {
                            // Copied out at once, since a drop's data can be read only while its
                            // event is handled.
                            const files = [...event.dataTransfer.files]
                            // Files of other kinds are passed over.
                            const pictures = files.filter(({ type }) => type.startsWith('image/'))
                            void addPictures(control, pictures, at)
                          }
                        }}
                      >
                        <CanvasErrorBoundary variant="canvas">
                          {slide ? (
                            <SlideStage shown={shown} drawing={drawing} />
                          ) : (
                            <NoSlides
                              canEdit={canEdit}
                              onAdd={() =>
                                control.addSlides(
                                  [inTheme({ elements: layoutOf('title').elements }, theme)],
                                  0,
                                )
                              }
                            />
                          )}
                        </CanvasErrorBoundary>
                        <RemoteSelections people={here.filter(({ userId }) => userId !== own)} />
                        <CommentPins
                          comments={talk.comments.filter(({ slide_id }) => slide_id === slide?.id)}
                          onClickPin={() => setSide('comments')}
                        />
                        <PointerLayer
                          pointers={pointers}
                          people={here.filter(({ userId }) => userId !== own)}
                          view={control.stage.view}
                          followingUserId={followedId}
                          onFollowUser={setFollowedId}
                        />
                      </div>
                    }
                  >
                    {selectionCommands(control)
                      .filter(({ available }) => available)
                      .map(({ id, label, icon, shortcut, destructive, run }) => (
                        <MenuItem
                          key={id}
                          {...{ icon, shortcut, destructive }}
                          onClick={() => void run()}
                        >
                          {label}
                        </MenuItem>
                      ))}
                    {selected.size > 0 && <MenuSeparator />}
                    <MenuItem
                      onClick={() => control.stage.select(shown.map(({ id }) => id))}
                      shortcut="⌘A"
                    >
                      Select all
                    </MenuItem>
                  </ContextMenu>
                  {slide && (
                    <SpeakerNotesPanel
                      slideId={slide.id}
                      notes={slide.notes}
                      onNotesChange={
                        canEdit
                          ? (notes, seen) =>
                              list.change(
                                { changed: new Map([[slide.id, { notes }]]) },
                                seen === undefined
                                  ? undefined
                                  : { seen: new Map([[slide.id, { notes: seen }]]) },
                              )
                          : undefined
                      }
                    />
                  )}
                </div>
                {side === 'properties' && canEdit && (
                  <aside className={panelClass}>
                    <CanvasErrorBoundary variant="panel">
                      <PropertiesPanel
                        onReplaceImage={choosePicture}
                        onCropImage={setCroppedId}
                        onBackgroundPicture={async () => {
                          const [file] = await choosePictures()
                          // Closing the file chooser without a file leaves the background as it
                          // was.
                          if (file) await setBackgroundPicture(control, file)
                        }}
                      />
                    </CanvasErrorBoundary>
                  </aside>
                )}
                {side === 'comments' && slide && (
                  <aside className={cn(panelClass, 'overflow-hidden')}>
                    <CommentsPanel
                      talk={talk}
                      slideId={slide.id}
                      onClose={() => setSide(undefined)}
                    />
                  </aside>
                )}
                {side === 'cards' && canEdit && (
                  <aside className={cn(panelClass, 'overflow-hidden')}>
                    <CardGallery onClose={() => setSide('properties')} />
                  </aside>
                )}
              </div>
            )
          }
        </QueryView>
      </div>
      {croppedId && <CropDialog id={croppedId} onClose={() => setCroppedId(undefined)} />}
      <EditorDialogs dialog={dialog} onClose={() => setDialog(undefined)} />
      {isPresented && (
        <PresentationMode
          slides={slides}
          theme={theme}
          index={Math.max(0, index)}
          onIndexChange={control.goTo}
          onExit={() => setPresented(false)}
        />
      )}
    </DeckContext>
  )
}

/**
 * The constant type keeps 'solid' as a literal; as a plain string it would not fit a union of
 * background kinds.
 */
const groundOf = (color: string) => ({ type: 'solid' as const, value: color })

/**
 * Takes the place of the stage in a deck without slides. Readers get the sentence without the
 * button.
 */
function NoSlides({ canEdit, onAdd }: { canEdit: boolean; onAdd: () => void }) {
  return (
    <div className="grid size-full place-content-center gap-3 text-center text-muted-foreground">
      This presentation has no slides.
      {canEdit && (
        <button type="button" onClick={onAdd} className="text-primary hover:underline">
          Add the first one
        </button>
      )}
    </div>
  )
}

/**
 * The part of a presence entry that is needed to draw frames.
 */
interface Colleague {
  userId: string
  color: string
  displayName: string
  selectedElementIds: readonly string[]
}

/** What colleagues have selected here. It can be changed all the same: each property is merged by itself. */
function RemoteSelections({ people }: { people: readonly Colleague[] }) {
  // Frames is mounted only while somebody is there, so that an editor without company doesn't
  // subscribe to the view a second time.
  return people.length ? <Frames people={people} /> : null
}

/**
 * Draws a frame in the colleague's colour around each element they have selected. The frames lie
 * outside the stage's own drawing, so they read the view and follow it when the canvas is moved or
 * zoomed.
 */
function Frames({ people }: { people: readonly Colleague[] }) {
  const { stage } = useDeck()
  // The way back from pointAt, from the board to the canvas. With x 40 and zoom 0.5, an element at
  // 200 that is 100 wide gets a frame at 140 that is 50 wide.
  const { x, y, zoom } = useValue(stage.view)
  return (
    <div aria-hidden className="pointer-events-none absolute inset-0 overflow-hidden">
      {people.flatMap(({ userId, color, displayName, selectedElementIds = [] }) =>
        selectedElementIds.flatMap((id) => {
          const element = stage.element(id)
          // A colleague's selection can name an element that is gone here, or has not arrived yet.
          // It gets no frame.
          if (!element) return []
          return [
            <span
              key={`${userId} ${id}`}
              title={displayName}
              className="absolute rounded-xs border-2"
              style={{
                borderColor: color,
                left: x + element.x * zoom,
                top: y + element.y * zoom,
                width: element.width * zoom,
                height: element.height * zoom,
                rotate: element.rotation ? `${element.rotation}deg` : undefined,
              }}
            />,
          ]
        }),
      )}
    </div>
  )
}
