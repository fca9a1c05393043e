import { useRef } from 'react'

interface ColumnEdgeProps {
  /** As it is drawn. */
  width: number
  onPull: (width: number) => void
  onRelease: () => void
  onReset: () => void
}

/** A column's right edge: pulled, it makes the column wider; two clicks give back the usual width. */
export function ColumnEdge({ width, onPull, onRelease, onReset }: ColumnEdgeProps) {
  /** Where the column's left edge was when the pull began. */
  const left = useRef<number>(undefined)
  return (
    <span
      aria-hidden
      data-no-drag
      onPointerDown={(event) => {
        if (event.button !== 0) return
        event.currentTarget.setPointerCapture(event.pointerId)
        left.current = event.clientX - width
      }}
      onPointerMove={({ clientX }) => {
        if (left.current !== undefined) onPull(clientX - left.current)
      }}
      onLostPointerCapture={() => {
        left.current = undefined
        onRelease()
      }}
      onDoubleClick={onReset}
      className="absolute inset-y-0 right-0 w-2 cursor-col-resize touch-none border-transparent border-r-2 hover:border-primary active:border-primary"
    />
  )
}
