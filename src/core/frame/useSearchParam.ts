import { useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import { useSettled } from '#core/ui/useSettled.ts'

/**
 * A search that stands in the page's address, for a reload or a link. The address follows what is typed: it is
 * written too late to be the field's own value, and would swallow letters.
 */
export function useSearchParam(name: string) {
  const [params, setParams] = useSearchParams()
  const stored = params.get(name) ?? ''
  const [text, setText] = useState(stored)
  const settled = useSettled(text, 200)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only what was typed writes the address.
  useEffect(() => {
    if (settled === stored) return
    setParams(
      (before) => {
        if (settled) before.set(name, settled)
        else before.delete(name)
        return before
      },
      { replace: true },
    )
  }, [settled])
  return { text, setText, settled }
}
