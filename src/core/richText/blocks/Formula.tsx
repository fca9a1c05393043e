import { useEffect, useRef, useState } from 'react'

interface FormulaProps {
  latex: string
  /** Among the words of a line. */
  isInline?: boolean
}

/** A formula, typeset. What is wrong in it is drawn within it. */
export function Formula({ latex, isInline = false }: FormulaProps) {
  const place = useRef<HTMLDivElement & HTMLSpanElement>(null)
  const [failure, setFailure] = useState<string>()
  useEffect(() => {
    let ended = false
    const draw = async () => {
      const { typeset } = await import('./typeset.ts')
      if (ended || !place.current) return
      typeset(latex, place.current, !isInline)
      setFailure(undefined)
    }
    draw().catch((error: unknown) => {
      const message = error instanceof Error && error.message
      if (!ended) setFailure(message || 'An unexpected error occurred')
    })
    return () => {
      ended = true
    }
  }, [latex, isInline])
  if (isInline) return <span ref={place}>{failure && latex}</span>
  return (
    <>
      <div
        ref={place}
        hidden={failure !== undefined}
        className="min-h-12 overflow-x-auto overflow-y-hidden"
      />
      {failure && <p className="text-center text-destructive">{failure}</p>}
    </>
  )
}
