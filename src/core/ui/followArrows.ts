import type { KeyboardEvent } from 'react'

const steps: Partial<Record<string, number>> = {
  ArrowRight: 1,
  ArrowDown: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
}

/** Arrow keys choose among the buttons of a list of tabs or radios; only the chosen one is a stop for Tab. */
export function followArrows(event: KeyboardEvent<HTMLElement>): void {
  const { key, currentTarget } = event
  const isMirrored =
    /Left|Right/.test(key) && getComputedStyle(currentTarget).direction === 'rtl' ? -1 : 1
  const step = (steps[key] ?? 0) * isMirrored
  const choices = [...currentTarget.querySelectorAll('button')]
  const at = choices.indexOf(event.target as HTMLButtonElement)
  if (step === 0 || at < 0) return
  event.preventDefault()
  const next = choices[(at + step + choices.length) % choices.length]
  next?.focus()
  next?.click()
}
