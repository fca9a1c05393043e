import { type CSSProperties, useEffect, useId, useReducer } from 'react'
import { cn } from '#core/ui/cn.ts'
import { type Drawing, findDrawing, loadDrawing } from './catalogue.ts'

/** An icon's drawing: null where there is none of the name, undefined while it loads. */
function useDrawing(name: string | undefined): Drawing | null | undefined {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const found = name === undefined ? null : findDrawing(name)
  const isMissing = found === undefined
  useEffect(() => {
    if (!isMissing || !name) return
    let isWanted = true
    void loadDrawing(name).then(() => isWanted && redraw())
    return () => {
      isWanted = false
    }
  }, [name, isMissing])
  return found
}

/** Drawings whose parts refer to each other by name would take those of the next one on the page. */
const withOwnNames = (body: string, own: string) =>
  body.includes('id="') ? body.replace(/(\bid="|url\(#|href="#)/g, `$1${own}`) : body

interface CollectionIconProps {
  /** Such as "mdi:home". */
  name: string
  /** Shown where the collection has not drawn the first. */
  otherwise?: string
  className?: string
  style?: CSSProperties
}

/** An icon of one of the collections, in the colour of its text. */
export function CollectionIcon({ name, otherwise, className, style }: CollectionIconProps) {
  const first = useDrawing(name)
  const second = useDrawing(first === null && otherwise !== name ? otherwise : undefined)
  const drawing = first ?? second
  const id = useId()
  return (
    <svg
      aria-hidden
      viewBox={drawing?.viewBox ?? '0 0 24 24'}
      className={cn('size-4 shrink-0', className)}
      style={style}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the drawings come with the page.
      dangerouslySetInnerHTML={{ __html: drawing ? withOwnNames(drawing.body, id) : '' }}
    />
  )
}
