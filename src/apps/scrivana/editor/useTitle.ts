import { useEffect, useRef, useState } from 'react'
import { keepValue } from './keepValue.ts'

/** A document's title while it is typed. Another document needs another `key`. */
export function useTitle(stored: string, save: (title: string) => Promise<unknown>) {
  const [state, setState] = useState({
    value: stored,
    status: 'saved' as 'saved' | 'saving' | 'failed',
  })
  const latest = useRef(save)
  latest.current = save
  const [keeper] = useState(() =>
    keepValue(
      stored,
      (title) => latest.current(title),
      (value, status) => setState({ value, status }),
    ),
  )
  useEffect(() => keeper.receive(stored), [keeper, stored])
  useEffect(() => () => void keeper.flush(), [keeper])
  return { title: state.value, status: state.status, change: keeper.change, flush: keeper.flush }
}
