/*
 * Shows a shared board to a guest, without any way to change it. SharedView loads the board by the
 * slug in the address and passes it to ReadyBoard, which prepares elements and connectors for the
 * stage. One stage view holds position and zoom, and dragging, the header buttons and the first
 * fit all work on it.
 */
import { Maximize, Minus, Plus } from 'lucide-react'
import { useEffect, useMemo } from 'react'
import { useParams } from 'react-router'
import { OutsideTitle } from '#core/outside/OutsideTitle.tsx'
import { SharedView } from '#core/outside/SharedView.tsx'
import { Stage } from '#core/stage/Stage.tsx'
import { useStageView } from '#core/stage/stageView.ts'
import { useStage } from '#core/stage/useStage.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { ConnectorLayer } from '../board/ConnectorLayer.tsx'
import { cssColor } from '../elements/colors.ts'
import { ElementView } from '../elements/ElementView.tsx'
import { paintElement } from '../elements/paintElement.ts'
import { SketchContext } from '../elements/sketchContext.ts'
import { type BoardConnector, toConnectorView } from '../records/connectors.ts'
import type { BoardElement } from '../records/elements.ts'

interface SharedBoard {
  title: string
  company: string | null
  background: string | null
  is_sketchy: boolean
  elements: BoardElement[]
  connectors: BoardConnector[]
}

/** A board for whoever has its link: to look at, move and enlarge. */
export default function SharedBoardPage() {
  const { slug } = useParams()
  return (
    <SharedView<SharedBoard>
      from="slatewell-shared-board"
      link={{ slug }}
      noun="board"
      titleOf={(board) => board?.title ?? 'Board'}
      loading={<div role="status" aria-label="Loading" className="h-dvh" />}
    >
      {(board) => <ReadyBoard board={board} />}
    </SharedView>
  )
}

/**
 * These stand outside the component, so the stage gets the same functions and the same area at
 * each render.
 */
const draw = (element: BoardElement) => <ElementView element={element} />
const paint = (pen: CanvasRenderingContext2D, element: BoardElement, zoom: number) =>
  paintElement(pen, element, zoom, () => undefined)
/**
 * Reaches from -1e9 to 1e9 in both directions, so connectors are not left out for lying far away.
 */
const everywhere = { x: -1e9, y: -1e9, width: 2e9, height: 2e9 }

function ReadyBoard({ board }: { board: SharedBoard }) {
  // Elements are copied as visible and unlocked, whatever the answer holds for these two. The memo
  // matters: the effect below fits the view again whenever this array changes, which would undo
  // the guest's own moving at each render.
  const elements = useMemo(
    () => board.elements.map((element) => ({ ...element, is_visible: true, is_locked: false })),
    [board.elements],
  )
  const connectors = useMemo(() => board.connectors.map(toConnectorView), [board.connectors])
  const view = useStageView()
  const stage = useStage<BoardElement>(view, {
    elements,
    mayEdit: false,
    onChange: () => {},
    // One finger moves the board, since there is nothing else to do.
    tool: (_, press) => {
      // The view is read once, at the press, and each move adds the whole distance since then, so
      // no rounding or skipped event adds up. With start.x at 100, a press at 300 and the pointer
      // now at 340, x becomes 140.
      const start = view.get()
      return {
        move: (__, event) =>
          view.set({
            ...start,
            x: start.x + event.clientX - press.clientX,
            y: start.y + event.clientY - press.clientY,
          }),
      }
    },
  })
  useEffect(() => {
    // Until the stage is laid out its width is 0 and nothing can be fitted. The direct call serves
    // a size already known, and the subscription serves one that comes later, as well as each
    // change of size after that.
    const show = () =>
      view.size.get().width > 0 && view.fit(elements, { margin: 24, most: 1, duration: 0 })
    show()
    return view.size.subscribe(show)
  }, [elements, view])
  // The two zoom factors undo each other, since 0.8 times 1.25 is 1. A step out and a step in
  // therefore belong together and should be changed together.
  return (
    <main className="flex h-dvh flex-col">
      <header className="for-thumbs flex h-12 shrink-0 items-center gap-1 border-b px-4">
        <OutsideTitle title={board.title} company={board.company} />
        <IconButton icon={Minus} label="Zoom out" onClick={() => view.zoomBy(0.8)} />
        <IconButton icon={Plus} label="Zoom in" onClick={() => view.zoomBy(1.25)} />
        <IconButton
          icon={Maximize}
          label="Show all"
          onClick={() => view.fit(elements, { margin: 24 })}
        />
      </header>
      <SketchContext value={board.is_sketchy}>
        <Stage
          stage={stage}
          elements={elements}
          draw={draw}
          paint={paint}
          label={board.title}
          cursor="grab"
          className="min-h-0 flex-1"
          style={{ backgroundColor: cssColor(board.background, 'var(--background)') }}
          above={() => <ConnectorLayer stage={stage} connectors={connectors} area={everywhere} />}
        />
      </SketchContext>
    </main>
  )
}
