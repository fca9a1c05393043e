import { useEffect, useRef, useState } from 'react'
import { writeFigure } from './notation.ts'

/** Runs to its target like a critically damped spring, which never swings past it. */
function useSpring(target: number): number {
  const [shown, setShown] = useState(0)
  const current = useRef(0)

  useEffect(() => {
    const from = current.current
    const start = performance.now()
    const show = (value: number) => {
      current.current = value
      setShown(value)
    }
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return show(target)
    let frame = requestAnimationFrame(function step(now) {
      // On a busy page the first frame may have begun before this effect ran.
      const time = (Math.max(0, now - start) / 1000) * 14
      if (time > 10) return show(target)
      show(from + (target - from) * (1 - (1 + time) * Math.exp(-time)))
      frame = requestAnimationFrame(step)
    })
    return () => cancelAnimationFrame(frame)
  }, [target])

  return shown
}

const digits = /\d(?:[\d.,'\s]*\d)?/

interface CountUpProps {
  value: number
  /** How the value is written. The number in it counts, and it ends on exactly this text. */
  formatted?: string
}

export function CountUp({ value, formatted = writeFigure(Math.round(value)) }: CountUpProps) {
  const shown = useSpring(value)
  if (shown === value) return formatted
  const end = digits.exec(formatted)?.[0] ?? ''
  const decimals = /[.,](\d{1,2}|\d{4,})$/.exec(end)?.[1]?.length ?? 0
  const goal = Number(end.replace(/\D/g, '')) / 10 ** decimals
  const number = writeFigure((goal * shown) / value, decimals)
  return formatted.replace(digits, number)
}
