import { useEffect, useRef } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { readNumber, readObject, readText } from '#lib/read.ts'
import type { Player } from './usePlayer.ts'

/** The device's own way back leads to the question before, as people expect of their phones, and not out of the form. */
export function useWayBack({ pass, placeOf, show }: Player, isSent: boolean): void {
  const state = readObject(useLocation().state)
  const navigate = useNavigate()
  const named = readText(state.question, '')
  /** How many of the window's steps back are questions of this form. */
  const depth = readNumber(state.depth, 0)
  const at = pass.at ?? ''
  const shown = useRef<string>(undefined)

  // biome-ignore lint/correctness/useExhaustiveDependencies: only when another question is shown.
  useEffect(() => {
    const before = shown.current
    shown.current = at
    if (named === at) return
    const isFirst = before === undefined
    const isBack = !isFirst && placeOf(at) >= 0 && placeOf(at) < placeOf(before)
    if (isBack && depth > 0) navigate(-1)
    else {
      const isNext = !isFirst && !isBack
      navigate('.', {
        replace: !isNext,
        state: { question: at, depth: isNext ? depth + 1 : depth },
      })
    }
  }, [at])

  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the window went to another step.
  useEffect(() => {
    const isEarlier = placeOf(named) >= 0 && placeOf(named) < placeOf(at)
    if (isSent || !isEarlier || named === at) return
    shown.current = named
    show(named)
  }, [named])

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, so that the next step back leaves the form.
  useEffect(() => {
    if (isSent && depth > 0) navigate(-depth)
  }, [isSent])
}
