import type { SlideElement } from '../model/slide.ts'

const isAnimated = ({ animation }: SlideElement) =>
  Boolean(animation?.type && animation.type !== 'none')
const leaves = ({ animation }: SlideElement) =>
  Boolean(animation?.exitType && animation.exitType !== 'none')

interface BuildStep {
  id: string
  isExit: boolean
}

/** What each press does on a slide before it gives way to the next: an element comes; later those that leave, go. */
export function buildSteps(elements: readonly SlideElement[]): BuildStep[] {
  const built = elements
    .filter(isAnimated)
    .toSorted((a, b) => (a.animation?.buildOrder ?? 0) - (b.animation?.buildOrder ?? 0))
  return [
    ...built.map(({ id }) => ({ id, isExit: false })),
    ...built.filter(leaves).map(({ id }) => ({ id, isExit: true })),
  ]
}

export function isShownAt(
  elements: readonly SlideElement[],
  element: SlideElement,
  step: number,
): boolean {
  if (!isAnimated(element)) return true
  const done = buildSteps(elements)
    .slice(0, step)
    .filter(({ id }) => id === element.id)
  return done.length > 0 && !done.some(({ isExit }) => isExit)
}
