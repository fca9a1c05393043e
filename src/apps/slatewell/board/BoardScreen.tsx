/*
 * Puts the screen of one board together: it opens the board's control, hands it down through
 * context, and lays overlays, panels and dialogs around the stage. The current tool, the edited
 * element and the chosen connector live in values on the control, while what is open on this
 * screen is React state. Pointer places are kept in refs as pixels from the corner of the canvas
 * and go through the view to become board points, which commands, drops, reactions and shared
 * pointers all use. The element rows feed the painting, the fonts and the decision whether a new
 * thumbnail is taken on leaving.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useDeviceRecord } from '#core/data/deviceRecord.ts'
import { useFonts } from '#core/fonts/fonts.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { beginStep, useUndoKey } from '#core/live/offerUndo.ts'
import { LaserPointerTrail } from '#core/stage/LaserPointerTrail.tsx'
import { PointerLayer } from '#core/stage/PointerLayer.tsx'
import { PictureContext } from '#core/stage/picture/Picture.tsx'
import { useMemberPicture } from '#core/stage/picture/pictureStore.ts'
import { SelectionMarks } from '#core/stage/SelectionMarks.tsx'
import { SpotlightOverlay } from '#core/stage/SpotlightOverlay.tsx'
import { Stage } from '#core/stage/Stage.tsx'
import type { Drawn } from '#core/stage/StageCanvas.tsx'
import { boundsOfSelection } from '#core/stage/stage.ts'
import { usePointers } from '#core/stage/usePointers.ts'
import { useShownArea } from '#core/stage/useStanding.ts'
import { useValue } from '#core/stage/value.ts'
import { fitted, toBoard, toScreen } from '#core/stage/view.ts'
import { usePresence } from '#core/talk/presence.ts'
import { isEditable } from '#core/ui/keyboardScope.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { readFilled } from '#lib/read.ts'
import { middleOf, type Point } from '#lib/shapes/box.ts'
import { AiBoardDialog } from '../ai/AiBoardDialog.tsx'
import { CommentsLayer } from '../comments/CommentsLayer.tsx'
import { useBoardComments } from '../comments/comments.ts'
import { cssColor } from '../elements/colors.ts'
import { ElementActionsContext } from '../elements/elementActions.ts'
import { paintColor, paintElement } from '../elements/paintElement.ts'
import { SketchContext } from '../elements/sketchContext.ts'
import { ShapesPanel } from '../library/ShapesPanel.tsx'
import { AlignToolbar } from '../panels/AlignToolbar.tsx'
import { AutoLayoutPanel } from '../panels/AutoLayoutPanel.tsx'
import { PropertiesPanel } from '../panels/PropertiesPanel.tsx'
import { SelectionBar } from '../panels/SelectionBar.tsx'
import { type PanelId, ToolRail } from '../panels/ToolRail.tsx'
import { captureBoardThumbnail } from '../pictures/boardPicture.tsx'
import { Presentation } from '../presenting/Presentation.tsx'
import type { Board } from '../records/boards.ts'
import type { BoardElement } from '../records/elements.ts'
import { SnapshotsPanel } from '../snapshots/SnapshotsPanel.tsx'
import { placeTemplate } from '../templates/placeTemplate.ts'
import { TemplatesPanel } from '../templates/TemplatesPanel.tsx'
import { boardTemplates } from '../templates/templates.ts'
import { ConfettiBurst } from '../together/ConfettiBurst.tsx'
import { CursorChat } from '../together/CursorChat.tsx'
import { ReactionBar } from '../together/ReactionBar.tsx'
import { ReactionMarks } from '../together/ReactionMarks.tsx'
import { BoardContextMenu } from './BoardContextMenu.tsx'
import { BoardHeader } from './BoardHeader.tsx'
import { BoardRulers } from './BoardRulers.tsx'
import { BoardToolbar } from './BoardToolbar.tsx'
import { BoardContext, useBoard } from './boardContext.ts'
import { type BoardControl, newOfKind } from './boardControl.ts'
import { importInto } from './boardFile.ts'
import { boardSettings } from './boardSettings.ts'
import { ConnectMarks } from './ConnectMarks.tsx'
import { ConnectorLayer, connectorWay } from './ConnectorLayer.tsx'
import { ConnectorMarks } from './ConnectorMarks.tsx'
import { dropOn } from './dropOn.ts'
import { ElementOnBoard } from './ElementOnBoard.tsx'
import { EmbedUrlDialog } from './EmbedUrlDialog.tsx'
import { EmptyBoardPrompt } from './EmptyBoardPrompt.tsx'
import { FrameBreadcrumb } from './FrameBreadcrumb.tsx'
import { InkPreview } from './InkPreview.tsx'
import { PointEditor } from './PointEditor.tsx'
import { usePictureSource } from './pictureCache.ts'
import { copyStyle } from './selectionCommands.ts'
import { type ScreenMeans, useBoardCommands } from './useBoardCommands.ts'
import { useBoardControl } from './useBoardControl.ts'
import { ZoomControls } from './ZoomControls.tsx'

/**
 * One state holds both lights, so turning on the laser puts out the spotlight and the other way
 * round.
 */
export type BoardLight = 'laser' | 'spotlight' | undefined

/**
 * Made once outside the component, so that presence gets the same object at every render.
 */
const noFacts = {}
/**
 * Uses nothing of the screen's state and can therefore stand here, which keeps the stage's draw
 * prop the same function from render to render.
 */
const draw = (element: BoardElement) => <ElementOnBoard element={element} />
/**
 * A tool without an entry gets a crosshair where the stage is given its cursor: 'rectangle' shows
 * the crosshair, 'eraser' the cell.
 */
const cursors: Record<string, string> = { select: 'default', text: 'text', eraser: 'cell' }

/** A board, with everything that people do on it. */
export function BoardScreen({ board: row }: { board: Board }) {
  const { detail } = useFrame()
  const settings = useDeviceRecord(boardSettings)
  const [panel, setPanel] = useState<PanelId>()
  // A board point, and at once the sign that the embed dialog is open. The new element is placed
  // at it, so it must stay set until the dialog is confirmed or closed.
  const [embedAt, setEmbedAt] = useState<Point>()
  const [isPresented, setPresented] = useState(false)
  const [isReacting, setReacting] = useState(false)
  const [isFestive, setFestive] = useState(false)
  const [isThinking, setThinking] = useState(false)
  const [light, setLight] = useState<BoardLight>()
  // Counted in pixels from the corner of the canvas, as the pointer ref is.
  const [chatAt, setChatAt] = useState<Point>()
  // Counted from the corner of the window, unlike the place of the chat. Whatever is measured
  // inside the canvas needs the offset of its box added before it goes in here.
  const [menuAt, setMenuAt] = useState<Point>()
  const [followedId, setFollowedId] = useState<string>()
  const canvas = useRef<HTMLDivElement>(null)

  const { board, elements, lists } = useBoardControl(row, {
    // A function and not a value: the pen is read when it is asked for, so a new colour or width
    // counts without a new control.
    pen: () => boardSettings.get().pen,
    askForEmbed: setEmbedAt,
    pickStyle(element) {
      copyStyle(element)
      // One element is enough: after its style is copied the tool goes straight back to select.
      board.tool.set('select')
    },
  })
  const { stage } = board
  // Calls of view.get() below are plain reads at the moment of the event, whereas useValue also
  // renders anew on a change.
  const { view } = stage
  const tool = useValue(board.tool)
  const edited = useValue(board.edited)
  const connectorId = useValue(board.connector)
  const pictureOf = usePictureSource()
  const { people } = usePresence('slatewell-', row.id, noFacts)
  // Goes by user id, so every entry with the reader's own id is left out, not just one of them.
  const others = people.filter(({ userId }) => userId !== lists.userId)
  const pointers = usePointers('slatewell-pointers-', row.id, people.length)
  const talk = useBoardComments(row.id)
  const isCommenting = tool === 'comment'
  const { canEdit } = lists
  useUndoKey()
  // The list of fonts is gathered again only when the rows change. Otherwise fontsOf would hand
  // over a new array at each render.
  useFonts(useMemo(() => fontsOf(elements.rows), [elements.rows]))

  // A ref, because a move of the pointer should not render the screen. Until the first move it
  // holds 300, 300, which is where a chat opened by then would appear.
  const pointer = useRef<Point>({ x: 300, y: 300 })
  // Tells whether the last move was over the stage itself. Commands that need a place fall back to
  // the middle of the view while this is false.
  const isOver = useRef(false)
  // React passes events up the component tree, so moves over something rendered elsewhere in the
  // document can arrive here too. Those are dropped before anything is noted, and both refs keep
  // what they had.
  const notePointer = (event: React.PointerEvent) => {
    // Over a menu it is still where that was opened.
    if (!canvas.current!.contains(event.target as Element)) return
    // The event counts from the window and the ref from the canvas: with the canvas starting at
    // 80, a clientX of 500 is noted as 420.
    const box = canvas.current!.getBoundingClientRect()
    pointer.current = { x: event.clientX - box.left, y: event.clientY - box.top }
    // The toolbar and the panels lie in the canvas but beside the stage. Over them the place is
    // still noted, yet it does not count as a place on the board.
    isOver.current = (event.target as Element).closest('[data-stage]') !== null
    // Sent as a board point together with the area seen here, so that it means the same to someone
    // with another zoom, and so that a follower knows what to show.
    pointers.move(toBoard(view.get(), pointer.current), view.seen())
  }
  // No light is sent as an empty mode, so the others also learn that it was put out.
  useEffect(() => pointers.setMode(light ?? ''), [pointers, light])

  // Whoever is followed shows the way, until the reader takes another one.
  const shown = useValue(pointers.others)
  // Undefined as soon as the followed person has no pointer among the others. The view then stays
  // where it is, and their spotlight goes.
  const followed = followedId ? shown.get(followedId) : undefined
  const seen = followed?.seen
  // Depends on the seen area alone, so a pointer that moves while its area stays the same object
  // does not start the animation again. The target is worked out for the size of this window,
  // which may differ from that of the followed one.
  useEffect(() => {
    if (!seen) return
    const target = fitted(seen, view.size.get(), 0, view.limits.most)
    if (target) view.animateTo(target, 300)
  }, [seen, view])

  // The picture in the list follows what was done here.
  const changedAt = useRef(elements.rows)
  // The ref holds rows and not a time. The work is done in the cleanup, which runs on leaving the
  // screen or when the control changes, and compares by reference: the same array as at the start
  // means that no picture is taken. An emptied board gets none either.
  useEffect(
    () => () => {
      // Asked for at the moment of leaving, because the rows of this closure are those from when
      // the effect was set up.
      const { elements: now } = board.lists()
      if (now !== changedAt.current && now.length) void captureBoardThumbnail(board, false)
    },
    [board],
  )
  const isRead = Boolean(elements.query.data)
  // Sets the starting point for that comparison once the rows have been read, or loading alone
  // would look like a change. The dependency is a boolean so that later edits do not move the
  // starting point along with them.
  useEffect(() => {
    if (isRead) changedAt.current = board.lists().elements
  }, [isRead, board])

  // An invisible element returns before anything is painted. The function is made anew only when
  // the source of pictures changes.
  const paint = useCallback(
    (pen: CanvasRenderingContext2D, element: BoardElement, zoom: number) =>
      element.is_visible && paintElement(pen, element, zoom, pictureOf),
    [pictureOf],
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: they run between the elements as these are now
  const paintedLines = useMemo(
    (): Drawn[] =>
      lists.connectors.flatMap((line) => {
        // The ends are looked up in the stage and not in the rows, which is why the rows stand
        // among the dependencies without being named in here: a moved element has to give a new
        // line.
        const [from, to] = [stage.element(line.fromElementId), stage.element(line.toElementId)]
        // A connector with an end that is not on the stage is left out, as there is nothing to
        // measure or draw it from.
        if (!from || !to) return []
        // The box spans both elements. With one at x 100 and 50 wide, the other at x 300 and 80
        // wide, left is 100 and the width is 380 - 100 = 280.
        const left = Math.min(from.x, to.x)
        const top = Math.min(from.y, to.y)
        return [
          {
            box: {
              x: left,
              y: top,
              width: Math.max(from.x + from.width, to.x + to.width) - left,
              height: Math.max(from.y + from.height, to.y + to.height) - top,
            },
            paint(pen) {
              // A canvas does not resolve CSS variables, and the fallback colour is one, so the
              // colour passes through paintColor first.
              pen.strokeStyle = paintColor(cssColor(line.color, 'var(--primary)'))
              pen.lineWidth = line.strokeWidth
              pen.stroke(new Path2D(connectorWay(line, from, to).d))
            },
          },
        ]
      }),
    [lists.connectors, elements.rows, stage],
  )
  const background = cssColor(row.background, 'var(--background)')
  // The detail of the frame comes before the query of the address, so its comment wins if both
  // name one. From "?comment=ab-12&x=1" this takes "ab-12"; without a match no comment is opened.
  const openComment = /[?&]comment=([\w-]+)/.exec(`${detail}${location.search}`)?.[1]
  // Comments are a tool and not a panel, so toggling them leaves an open panel as it is. The
  // others share one state: opening one closes the one before, and asking for the open one closes
  // it.
  const togglePanel = (id: PanelId) => {
    if (id === 'comments') board.tool.set(isCommenting ? 'select' : 'comment')
    else setPanel(panel === id ? undefined : id)
  }
  const closePanel = () => setPanel(undefined)

  // QueryView gets [true] in place of the rows, since its children only need to know that reading
  // is done. They take the rows from elements.rows.
  return (
    <BoardContext value={board}>
      <BoardCommands
        board={board}
        means={{
          setThinking,
          setPresented,
          setLight,
          setReacting,
          // The ref is read when the command runs, so the chat opens where the pointer is by then
          // and not where it was at the last render.
          setChatAt: () => setChatAt(pointer.current),
          // Gives a board point in both cases: the one under the pointer, or the middle of the
          // view when the pointer is over a panel or has left the canvas.
          at: () => (isOver.current ? toBoard(view.get(), pointer.current) : view.middle()),
        }}
      />
      {/* What two presses do are two steps, also in a panel or below a button. */}
      <div className="flex min-h-0 flex-1 flex-col" onPointerDownCapture={beginStep}>
        <BoardHeader
          people={people}
          onPresent={() => setPresented(true)}
          light={light}
          onLight={setLight}
          isReacting={isReacting}
          onReacting={setReacting}
        />
        <QueryView
          query={{ ...elements.query, data: elements.query.data && [true] }}
          failure="What stands on the board could not be loaded."
          loading={<Skeleton className="size-full rounded-none" />}
        >
          {() => (
            // biome-ignore lint/a11y/noStaticElementInteractions: things are dropped here, which the panels do by a press, too
            <div
              ref={canvas}
              className="relative min-h-0 flex-1 overflow-hidden"
              onPointerMove={notePointer}
              onPointerLeave={() => {
                // Only the flag is reset. The last place stays in the ref, and a chat can still
                // open there.
                isOver.current = false
              }}
              onContextMenu={(event) => {
                // Beside the stage, for instance on the toolbar, the browser shows its own menu.
                if (!(event.target as Element).closest('[data-stage]')) return
                // Text that is being edited keeps the browser's menu as well, with what that
                // offers for text.
                if (isEditable(event.target)) return
                event.preventDefault()
                // The menu's key asks about what is selected, wherever the pointer is.
                const chosen = boundsOfSelection(stage)
                // An empty pointerType is taken as the menu key. With nothing selected, the key
                // goes on below like a press at the last noted place.
                if ((event.nativeEvent as PointerEvent).pointerType === '' && chosen) {
                  const box = event.currentTarget.getBoundingClientRect()
                  // This gives pixels from the corner of the canvas. The menu counts from the
                  // window, so with the box at 80 an x of 200 becomes 280.
                  const { x, y } = toScreen(view.get(), middleOf(chosen))
                  return setMenuAt({ x: box.left + x, y: box.top + y })
                }
                const under = stage.elementAt(toBoard(view.get(), pointer.current))
                // The menu asks the commands, which have to know of it by then.
                if (!under) flushSync(() => stage.select([]))
                else if (!stage.selected.get().has(under.id)) {
                  // Reached only for an element outside the selection. One that is already
                  // selected leaves the selection whole, so the menu goes for all of it.
                  flushSync(() => stage.select([under.id]))
                }
                setMenuAt({ x: event.clientX, y: event.clientY })
              }}
              onDragOver={(event) => canEdit && event.preventDefault()}
              onDrop={(event) => {
                // Keeps the browser from handling the drop itself, such as by opening a dropped
                // file in place of the page.
                event.preventDefault()
                if (!canEdit) return
                // Measured from the drop event, because browsers send no pointer moves during a
                // native drag and the pointer ref would still hold the place from before it.
                const box = event.currentTarget.getBoundingClientRect()
                dropOn(
                  board,
                  event.dataTransfer,
                  toBoard(view.get(), { x: event.clientX - box.left, y: event.clientY - box.top }),
                )
              }}
            >
              <SketchContext value={row.is_sketchy}>
                <PictureContext value={useMemberPicture}>
                  <ElementActionsContext value={canEdit ? board : undefined}>
                    <Stage
                      stage={stage}
                      elements={elements.rows}
                      draw={draw}
                      paint={paint}
                      paintedAbove={paintedLines}
                      label={row.title}
                      cursor={cursors[tool] ?? 'crosshair'}
                      className="size-full"
                      grid={settings.hasGrid ? 20 : 0}
                      style={{ backgroundColor: background }}
                      above={(isPainted) =>
                        isPainted ? null : (
                          <Connectors
                            selectedId={connectorId}
                            canEdit={canEdit && tool === 'select'}
                          />
                        )
                      }
                      marks={
                        <>
                          <SelectionMarks stage={stage} editedId={edited}>
                            {(box) =>
                              !edited && (
                                <SelectionBar
                                  box={box}
                                  onOpenProperties={() => setPanel('properties')}
                                />
                              )
                            }
                          </SelectionMarks>
                          <ReactionMarks />
                          <ConnectMarks />
                          <ConnectorMarks />
                          <PointEditor />
                          <InkPreview />
                        </>
                      }
                    />
                  </ElementActionsContext>
                </PictureContext>
              </SketchContext>
              <CommentsLayer talk={talk} commentMode={isCommenting} openId={openComment} />
              <PointerLayer
                pointers={pointers}
                people={others}
                view={view}
                followingUserId={followedId}
                onFollowUser={setFollowedId}
              />
              {followed?.mode === 'spotlight' && (
                <SpotlightOverlay
                  active
                  containerRef={canvas}
                  at={toScreen(view.get(), followed)}
                />
              )}
              <LaserPointerTrail active={light === 'laser'} containerRef={canvas} />
              <SpotlightOverlay active={light === 'spotlight'} containerRef={canvas} />
              {settings.hasRulers && <BoardRulers view={view} />}
              <FrameBreadcrumb />
              <AlignToolbar />
              <ZoomControls showRulers={settings.hasRulers} />
              {elements.rows.length === 0 && canEdit && tool === 'select' && (
                <EmptyBoardPrompt
                  onAddShape={() => board.tool.set('rectangle')}
                  onAddText={() => board.tool.set('text')}
                  onAddSticky={() => board.tool.set('sticky')}
                  onImportJSON={() => importInto(board)}
                  onAIGenerate={() => setThinking(true)}
                  onInsertTemplate={(id) => {
                    // The id has to be one of boardTemplates, as the lookup has no answer for an
                    // unknown one.
                    placeTemplate(
                      board,
                      boardTemplates.find((each) => each.id === id)!.elements,
                      view.middle(),
                    )
                    // Reads the lists again after placing, since elements.rows still belongs to
                    // the render in which the prompt was drawn.
                    view.fit(board.lists().elements, { most: 1 })
                  }}
                />
              )}
              {canEdit && <BoardToolbar />}
              <ToolRail
                activeTool={isCommenting ? 'comments' : panel}
                onToolToggle={togglePanel}
                elementCount={elements.rows.length}
                canEdit={canEdit}
              />
              {panel === 'properties' && <PropertiesPanel onClose={closePanel} />}
              {panel === 'shapes' && <ShapesPanel onClose={closePanel} />}
              {panel === 'autoLayout' && <AutoLayoutPanel onClose={closePanel} />}
              {panel === 'snapshots' && <SnapshotsPanel onClose={closePanel} />}
              {panel === 'templates' && (
                <TemplatesPanel
                  onClose={closePanel}
                  onInsertTemplate={(shapes) => placeTemplate(board, shapes, view.middle())}
                />
              )}
              {isReacting && (
                <ReactionBar
                  onReact={(emoji, x, y) => {
                    // The bar reports window coordinates, so the offset of the canvas comes off
                    // before they become a board point.
                    const box = canvas.current!.getBoundingClientRect()
                    pointers.react(emoji, toBoard(view.get(), { x: x - box.left, y: y - box.top }))
                  }}
                  onConfetti={() => setFestive(true)}
                />
              )}
              {menuAt && (
                <BoardContextMenu
                  at={menuAt}
                  returnFocus={canvas}
                  onClose={() => setMenuAt(undefined)}
                />
              )}
              {chatAt && (
                <CursorChat
                  at={chatAt}
                  onChange={pointers.say}
                  onSubmit={() => {
                    setChatAt(undefined)
                    // The field closes at once, but the words are cleared only after five seconds,
                    // so that others can read them. Cancelling clears them right away.
                    setTimeout(() => pointers.say(''), 5000)
                  }}
                  onCancel={() => {
                    setChatAt(undefined)
                    pointers.say('')
                  }}
                />
              )}
            </div>
          )}
        </QueryView>
      </div>
      {isPresented && <Presentation onClose={() => setPresented(false)} />}
      {isFestive && <ConfettiBurst onEnd={() => setFestive(false)} />}
      {isThinking && <AiBoardDialog onClose={() => setThinking(false)} />}
      {embedAt && (
        <EmbedUrlDialog
          onClose={() => setEmbedAt(undefined)}
          onConfirm={(url, embedUrl) => {
            // What create returns goes straight into select, so the new embed is the selection
            // once the dialog is gone. It keeps both the address and the one used for embedding.
            board.stage.select(
              board.create([newOfKind('embed', embedAt, { content: { url, embedUrl } })]),
            )
            setEmbedAt(undefined)
            board.letGoOfTool()
          }}
        />
      )}
    </BoardContext>
  )
}

/** They go by what is selected. Only they are made anew for it, not the whole screen. */
function BoardCommands({ board, means }: { board: BoardControl; means: ScreenMeans }) {
  useBoardCommands(board, means)
  return null
}

/**
 * Follows the shown area by itself, so that panning and zooming render the connectors without the
 * whole screen. The stage asks for it only when it is not painting; painted connectors come from
 * paintedLines.
 */
function Connectors({ selectedId, canEdit }: { selectedId: string | undefined; canEdit: boolean }) {
  const board = useBoard()
  const area = useShownArea(board.stage)
  const select = useCallback(
    (id: string) => {
      // The elements are let go first, so that a connector and elements are not selected together.
      board.stage.select([])
      board.connector.set(id)
    },
    [board],
  )
  return (
    <ConnectorLayer
      stage={board.stage}
      connectors={board.lists().connectors}
      area={area}
      selectedId={selectedId}
      onSelect={canEdit ? select : undefined}
      onOpen={board.edited.set}
    />
  )
}

/**
 * Elements for which readFilled finds no font add nothing, and the Set keeps one of each: fonts A,
 * none, A and B give A and B.
 */
const fontsOf = (elements: readonly BoardElement[]) => [
  ...new Set(elements.flatMap(({ style }) => readFilled(style.fontFamily) ?? [])),
]
