/*
 * Draws a given set of elements and connectors without needing the board they come from. Elements
 * become absolute boxes in board coordinates, followed by one SVG for the connectors and then by
 * any children. That SVG is a single pixel with visible overflow, so lines can use board
 * coordinates without the drawing's extent being known. Two contexts hand down the sketchy look
 * and the source of pictures, while scaling and cropping are left to the caller.
 */
import type { PropsWithChildren } from 'react'
import { PictureContext } from '#core/stage/picture/Picture.tsx'
import { ConnectorDrawing, connectorWay } from '../board/ConnectorLayer.tsx'
import { ElementView } from '../elements/ElementView.tsx'
import { SketchContext } from '../elements/sketchContext.ts'
import type { ConnectorView } from '../records/connectors.ts'
import type { BoardElement } from '../records/elements.ts'

export interface Drawn {
  /**
   * The order counts: where two overlap, the later one is drawn on top.
   */
  elements: readonly BoardElement[]
  /**
   * May hold more than the elements call for, as lines that lack an end are passed over.
   */
  connectors: readonly ConnectorView[]
  isSketchy: boolean
}

interface BoardDrawingProps extends Drawn {
  /** Where the addresses of pictures come from. */
  usePicture: (stored: string) => { url?: string; failed?: boolean }
}

/** Elements and connectors as they stand on the board, to be looked at: slides, shared boards and pictures. */
export function BoardDrawing({
  elements,
  connectors,
  isSketchy,
  usePicture,
  children,
}: PropsWithChildren<BoardDrawingProps>) {
  // One lookup for all connectors, instead of a search through the elements for each end.
  const byId = new Map(elements.map((element) => [element.id, element]))
  return (
    <SketchContext value={isSketchy}>
      <PictureContext value={usePicture}>
        {elements.map((element) =>
          element.is_visible === false ? null : (
            <div
              key={element.id}
              className="absolute"
              style={{
                left: element.x,
                top: element.y,
                width: element.width,
                height: element.height,
                rotate: element.rotation ? `${element.rotation}deg` : undefined,
              }}
            >
              <ElementView element={element} />
            </div>
          ),
        )}
        <svg
          aria-hidden
          className="pointer-events-none absolute top-0 left-0 size-px overflow-visible"
        >
          {connectors.map((line) => {
            // The way of a line is worked out from both elements, so it can't be drawn when either
            // is absent.
            const [from, to] = [byId.get(line.fromElementId), byId.get(line.toElementId)]
            return from && to ? (
              <ConnectorDrawing key={line.id} line={line} {...connectorWay(line, from, to)} />
            ) : null
          })}
        </svg>
        {children}
      </PictureContext>
    </SketchContext>
  )
}
