import { useEffect, useRef, useState } from 'react'

/** A formula, typeset. What is wrong in it is drawn within it. */
export function Formula({ latex }: { latex: string }) {
  const place = useRef<HTMLDivElement>(null)
  const [failure, setFailure] = useState<string>()
  useEffect(() => {
    let ended = false
    const draw = async () => {
      const { typeset } = await import('./typeset.ts')
      if (ended || !place.current) return
      typeset(latex, place.current)
      setFailure(undefined)
    }
    draw().catch((error: unknown) => {
      const message = error instanceof Error && error.message
      if (!ended) setFailure(message || 'An unexpected error occurred')
    })
    return () => {
      ended = true
    }
  }, [latex])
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
