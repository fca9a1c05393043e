import { useEffect, useRef, useState } from 'react'
import { openLineDrafts } from '#core/richText/keeping/lineDrafts.ts'
import { keepValue } from './keepValue.ts'

const { watch, sendLines } = openLineDrafts('scrivana_documents')

export { sendLines }

/** A document's title while it is typed. Another document needs another `key`. */
export function useTitle(
  documentId: string,
  userId: string,
  stored: string,
  save: (title: string) => Promise<unknown>,
) {
  const [state, setState] = useState({
    value: stored,
    status: 'saved' as 'saved' | 'saving' | 'failed',
  })
  const latest = useRef(save)
  latest.current = save
  const [keeper] = useState(() => {
    const made = keepValue(
      stored,
      (title) => latest.current(title),
      (value, status) => setState({ value, status }),
    )
    watch(userId, documentId, () => {
      const lost = made.unsaved()
      const before = lost && [{ title: lost.stored }, { title: lost.sent }]
      return before && { values: { title: lost.typed }, before }
    })
    return made
  })
  useEffect(() => keeper.receive(stored), [keeper, stored])
  useEffect(() => () => void keeper.flush(), [keeper])
  return { title: state.value, status: state.status, change: keeper.change, flush: keeper.flush }
}
