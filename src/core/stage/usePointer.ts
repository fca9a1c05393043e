import { type RefObject, useEffect, useState } from 'react'
import { beginStep } from '#core/live/offerUndo.ts'
import { isEditable } from '#core/ui/keyboardScope.ts'
import { isWithin, type Point } from '#lib/shapes/box.ts'
import { selectTool } from './selectTool.ts'
import type { Gesture, StageControl, StageElement } from './stage.ts'
import { toBoard, wheelFactor, zoomedTo } from './view.ts'

/** What is worked by itself within an element, such as the field in which its text is written. */
const ownWork =
  'button, a, input, textarea, select, [contenteditable]:not([contenteditable=false]), [data-stage-own]'

/** On Linux the middle button pastes as it is let go, a moment after the view was moved with it. */
function pasteNothing(): () => void {
  const swallow = (event: Event) => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  addEventListener('paste', swallow, true)
  return () => void setTimeout(() => removeEventListener('paste', swallow, true), 100)
}

/** How far from an element its ports and their rings reach, in pixels. */
const portReach = 56

const middleOf = (points: readonly Point[]): Point => ({
  x: points.reduce((sum, { x }) => sum + x, 0) / points.length,
  y: points.reduce((sum, { y }) => sum + y, 0) / points.length,
})
const spanOf = ([a, b]: readonly Point[]) => (a && b ? Math.hypot(a.x - b.x, a.y - b.y) : 0)

/**
 * Pointer, fingers and wheel on a stage: the middle button, Space or two fingers move the view, the wheel and two fingers
 * enlarge it, and everything else is the tool's.
 */
export function usePointer<E extends StageElement>(
  box: RefObject<HTMLElement | null>,
  stage: StageControl<E>,
): { isSpaceHeld: boolean; isPanning: boolean } {
  const [isSpaceHeld, setSpaceHeld] = useState(false)
  const [isPanning, setPanning] = useState(false)
  useEffect(() => {
    const container = box.current!
    const { view } = stage
    const fingers = new Map<number, Point>()
    let gesture: Gesture | undefined
    let isSpace = false
    let selectedBefore: ReadonlySet<string> = new Set()
    let stop = () => {}

    const pointOf = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => {
      const { left, top } = container.getBoundingClientRect()
      return { x: clientX - left, y: clientY - top }
    }
    const follow = (handlers: Record<string, (event: never) => void>) => {
      stop()
      // Before anything else on the page hears of it: Escape ends the gesture, and nothing besides.
      for (const [name, handler] of Object.entries(handlers)) {
        addEventListener(name, handler as EventListener, true)
      }
      stop = () => {
        for (const [name, handler] of Object.entries(handlers)) {
          removeEventListener(name, handler as EventListener, true)
        }
        stop = () => {}
      }
    }
    const cancel = () => {
      gesture?.cancel?.()
      gesture = undefined
      stop()
    }

    const pan = (event: PointerEvent) => {
      let last = pointOf(event)
      setPanning(true)
      const mayPaste = event.button === 1 ? pasteNothing() : undefined
      const end = () => {
        mayPaste?.()
        stop()
        setPanning(false)
      }
      follow({
        pointermove: (next: PointerEvent) => {
          const point = pointOf(next)
          const { x, y, zoom } = view.get()
          view.set({ x: x + point.x - last.x, y: y + point.y - last.y, zoom })
          last = point
        },
        pointerup: end,
        pointercancel: end,
      })
    }
    const pinch = () => {
      cancel()
      // The first finger selected what lay below it.
      stage.select(selectedBefore)
      let [middle, span] = [middleOf([...fingers.values()]), spanOf([...fingers.values()])]
      const end = ({ pointerId }: PointerEvent) => {
        fingers.delete(pointerId)
        if (fingers.size < 2) stop()
      }
      follow({
        pointermove: (event: PointerEvent) => {
          if (!fingers.has(event.pointerId)) return
          fingers.set(event.pointerId, pointOf(event))
          const points = [...fingers.values()]
          const [nextMiddle, nextSpan] = [middleOf(points), spanOf(points)]
          const { x, y, zoom } = view.get()
          const moved = { x: x + nextMiddle.x - middle.x, y: y + nextMiddle.y - middle.y, zoom }
          const wanted = span ? (zoom * nextSpan) / span : zoom
          view.set(zoomedTo(moved, wanted, nextMiddle, view.limits))
          middle = nextMiddle
          span = nextSpan
        },
        pointerup: end,
        pointercancel: end,
      })
    }

    const press = (event: PointerEvent) => {
      if (event.pointerType === 'touch') {
        // A finger whose release went elsewhere is no longer there.
        if (event.isPrimary) {
          fingers.clear()
          selectedBefore = stage.selected.get()
        }
        fingers.set(event.pointerId, pointOf(event))
        if (fingers.size === 2) return pinch()
        if (fingers.size > 2) return
      }
      if (event.button === 1 || (event.button === 0 && isSpace)) {
        event.preventDefault()
        return pan(event)
      }
      const target = event.target as Element
      if (event.button !== 0 || target.closest(ownWork)) return
      // What is being written is stored as its field loses the focus.
      if (isEditable(document.activeElement)) (document.activeElement as HTMLElement).blur()
      container.focus({ preventScroll: true })
      const { tool } = stage.options()
      const at = toBoard(view.get(), pointOf(event))
      gesture = tool ? tool(at, event) : selectTool(stage, at, event)
      if (!gesture) return
      const isIt = ({ pointerId }: PointerEvent) => pointerId === event.pointerId
      follow({
        pointermove: (next: PointerEvent) => {
          if (isIt(next)) gesture?.move?.(toBoard(view.get(), pointOf(next)), next)
        },
        pointerup: (last: PointerEvent) => {
          if (!isIt(last)) return
          fingers.delete(last.pointerId)
          const ended = gesture
          gesture = undefined
          stop()
          ended?.end?.(toBoard(view.get(), pointOf(last)), last)
        },
        pointercancel: cancel,
        keydown: (key: KeyboardEvent) => {
          if (key.key !== 'Escape') return
          key.preventDefault()
          key.stopPropagation()
          cancel()
        },
      })
    }
    const hover = (event: PointerEvent) => {
      if (event.buttons || event.pointerType === 'touch') return
      const at = toBoard(view.get(), pointOf(event))
      const hit = stage.elementAt(at)?.id
      const held = stage.element(stage.hovered.get() ?? '')
      // On the way to its ports, which stand around it, the pointer is still with an element.
      const isNear =
        !hit && held && !isWithin(held, at) && isWithin(held, at, portReach / view.get().zoom)
      stage.hovered.set(isNear ? held.id : hit)
    }
    const leave = () => stage.hovered.set(undefined)
    const turn = (event: WheelEvent) => {
      if ((event.target as Element).closest('[data-scroll-panel]')) return
      event.preventDefault()
      const factor = wheelFactor(event, view.step)
      if (factor !== 1) view.zoomBy(factor, pointOf(event))
    }
    const open = (event: MouseEvent) => {
      const target = event.target as Element
      // The first press may have brought a handle below the second: what it stands on is meant.
      if (target.closest(ownWork) && !target.closest('[data-resize-handle]')) return
      const { onOpen, tool } = stage.options()
      const hit = tool ? undefined : stage.elementAt(toBoard(view.get(), pointOf(event)))
      if (hit) onOpen?.(hit, event)
    }
    const keyDown = (event: KeyboardEvent) => {
      if (event.code !== 'Space' || isEditable(event.target)) return
      // On a button Space presses it.
      if ((event.target as Element).closest?.('button, a, [role=button], [role=menuitem]')) return
      event.preventDefault()
      isSpace = true
      setSpaceHeld(true)
    }
    const release = () => {
      isSpace = false
      setSpaceHeld(false)
    }
    // An undo takes back the presses on arrows that were just made, and not what was done before them.
    const settle = (event: KeyboardEvent | PointerEvent) => {
      if (!('key' in event && /^(Arrow|Shift)/.test(event.key))) stage.settle()
    }
    const keyUp = (event: KeyboardEvent) => event.code === 'Space' && release()
    const leaveWindow = () => {
      cancel()
      release()
    }

    // The keys go on where somebody wrote, or came from a list that is gone.
    const takeKeys = () => {
      if (document.activeElement === document.body) container.focus({ preventScroll: true })
    }
    const endWriting = ({ key, target }: KeyboardEvent) => {
      if ((key === 'Escape' || key === 'Enter') && isEditable(target))
        requestAnimationFrame(takeKeys)
    }
    takeKeys()

    const watcher = new ResizeObserver(() => {
      view.size.set({ width: container.clientWidth, height: container.clientHeight })
    })
    watcher.observe(container)
    view.size.set({ width: container.clientWidth, height: container.clientHeight })
    container.addEventListener('pointerdown', beginStep, true)
    container.addEventListener('pointerdown', press)
    container.addEventListener('pointermove', hover)
    container.addEventListener('pointerleave', leave)
    container.addEventListener('dblclick', open)
    container.addEventListener('keydown', endWriting, true)
    container.addEventListener('wheel', turn, { passive: false })
    addEventListener('keydown', settle, true)
    addEventListener('pointerdown', settle, true)
    addEventListener('keydown', keyDown)
    addEventListener('keyup', keyUp)
    addEventListener('blur', leaveWindow)
    return () => {
      cancel()
      watcher.disconnect()
      container.removeEventListener('pointerdown', beginStep, true)
      container.removeEventListener('pointerdown', press)
      container.removeEventListener('pointermove', hover)
      container.removeEventListener('pointerleave', leave)
      container.removeEventListener('dblclick', open)
      container.removeEventListener('keydown', endWriting, true)
      container.removeEventListener('wheel', turn)
      removeEventListener('keydown', settle, true)
      removeEventListener('pointerdown', settle, true)
      removeEventListener('keydown', keyDown)
      removeEventListener('keyup', keyUp)
      removeEventListener('blur', leaveWindow)
    }
  }, [box, stage])
  return { isSpaceHeld, isPanning }
}
