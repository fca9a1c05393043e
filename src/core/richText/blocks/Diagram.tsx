import { type ReactNode, useEffect, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { renderDiagram } from './renderDiagram.ts'
import { useIsDark } from './useIsDark.ts'

interface DiagramProps {
  source: string
  /** Shown where it can't be drawn, in place of the reason. */
  otherwise?: ReactNode
}

/** A diagram, drawn from its source in the colours of the page. */
export function Diagram({ source, otherwise }: DiagramProps) {
  const place = useRef<HTMLDivElement>(null)
  const [failure, setFailure] = useState<string>()
  const theme = useIsDark() ? 'dark' : 'light'
  useEffect(() => {
    let ended = false
    renderDiagram(source, { theme }).then(
      ({ svg, bindFunctions }) => {
        if (ended || !place.current) return
        place.current.innerHTML = svg
        bindFunctions?.(place.current)
        setFailure(undefined)
      },
      (error: Error) => !ended && setFailure(error.message),
    )
    return () => {
      ended = true
    }
  }, [source, theme])
  return (
    <>
      <div
        ref={place}
        role="img"
        aria-label="Diagram"
        className={cn(
          'overflow-x-auto [&>svg]:mx-auto [&>svg]:h-auto [&>svg]:max-w-full',
          !failure && 'min-h-16',
        )}
      />
      {failure && otherwise}
      {failure && !otherwise && (
        <p role="alert" className="whitespace-pre-wrap font-mono text-destructive text-xs">
          {failure}
        </p>
      )}
    </>
  )
}
