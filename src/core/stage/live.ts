import { useCallback, useSyncExternalStore } from 'react'
import type { Point } from '#lib/shapes/box.ts'
import type { StageElement } from './stage.ts'

/**
 * How elements look in the middle of a gesture, before anything is written. Those that are dragged move without React;
 * what depends on them, such as a connector, asks by `useShown`.
 */
export interface Live {
  /** Everything that is dragged, and how far. */
  dragged: () => { ids: ReadonlySet<string>; by: Point }
  drag: (ids: ReadonlySet<string>, by: Point) => void
  /** Values in place of an element's own, such as the box that a handle makes. */
  patch: (patches: ReadonlyMap<string, object>) => void
  clear: () => void
  shown: <E extends StageElement>(element: E) => E
  /** The same without a drag, in which its node is moved. */
  patched: <E extends { id: string }>(element: E) => E
  /** An element's node on the page, which is moved along. */
  hold: (id: string, node: HTMLElement) => () => void
  follow: (ids: readonly string[], listener: () => void) => () => void
  /** Told of every movement, whatever moves. */
  subscribe: (listener: () => void) => () => void
}

const nobody: ReadonlySet<string> = new Set()
const nowhere = { x: 0, y: 0 }

export function openLive(): Live {
  let dragged = { ids: nobody, by: nowhere }
  let patches: ReadonlyMap<string, object> = new Map()
  const nodes = new Map<string, HTMLElement>()
  const followers = new Map<string, Set<() => void>>()
  const listeners = new Set<() => void>()
  // The same object until something moves, or whoever draws it would never come to an end.
  const shownOf = new WeakMap<object, { by: Point; shown: StageElement }>()
  const patchedOf = new WeakMap<object, { patch: object; shown: object }>()

  const place = (id: string, { x, y }: Point) => {
    const node = nodes.get(id)
    if (!node) return
    node.style.translate = x || y ? `${x}px ${y}px` : ''
    node.toggleAttribute('data-dragged', x !== 0 || y !== 0)
  }
  const patched = <E extends { id: string }>(element: E): E => {
    const patch = patches.get(element.id)
    if (!patch) return element
    const known = patchedOf.get(element)
    if (known?.patch === patch) return known.shown as E
    const shown = { ...element, ...patch }
    patchedOf.set(element, { patch, shown })
    return shown
  }
  const tell = (ids: Iterable<string>) => {
    const told = new Set<() => void>()
    for (const id of ids) for (const follower of followers.get(id) ?? []) told.add(follower)
    for (const listener of [...told, ...listeners]) listener()
  }
  return {
    dragged: () => dragged,
    drag(ids, by) {
      dragged = { ids, by }
      // Of thousands only those that stand on the page have a node.
      if (nodes.size < ids.size) for (const id of nodes.keys()) ids.has(id) && place(id, by)
      else for (const id of ids) place(id, by)
      tell(followers.size < ids.size ? [...followers.keys()].filter((id) => ids.has(id)) : ids)
    },
    patch(next) {
      const touched = new Set([...patches.keys(), ...next.keys()])
      patches = next
      tell(touched)
    },
    clear() {
      const touched = [...patches.keys(), ...dragged.ids]
      if (!touched.length) return
      for (const id of nodes.keys()) if (dragged.ids.has(id)) place(id, nowhere)
      dragged = { ids: nobody, by: nowhere }
      patches = new Map()
      tell(touched)
    },
    patched,
    shown<E extends StageElement>(element: E): E {
      const whole = patched(element)
      if (!dragged.ids.has(element.id)) return whole
      const { by } = dragged
      const known = shownOf.get(whole)
      if (known?.by === by) return known.shown as E
      const shown = { ...whole, x: whole.x + by.x, y: whole.y + by.y }
      shownOf.set(whole, { by, shown })
      return shown
    },
    hold(id, node) {
      nodes.set(id, node)
      if (dragged.ids.has(id)) place(id, dragged.by)
      return () => {
        if (nodes.get(id) === node) nodes.delete(id)
      }
    },
    follow(ids, listener) {
      for (const id of ids) {
        const held = followers.get(id) ?? new Set()
        followers.set(id, held.add(listener))
      }
      return () => {
        for (const id of ids) {
          const held = followers.get(id)
          held?.delete(listener)
          if (held?.size === 0) followers.delete(id)
        }
      }
    },
    subscribe(listener) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
  }
}

const useFollow = (live: Live, id: string) =>
  useCallback((listener: () => void) => live.follow([id], listener), [live, id])

/** An element as it is shown at this moment, for what is drawn after it: a connector, or the frame around it. */
export const useShown = <E extends StageElement>(live: Live, element: E): E =>
  useSyncExternalStore(useFollow(live, element.id), () => live.shown(element))

/** Anything with an id, with the values that a gesture gives it. */
export const usePatched = <E extends { id: string }>(live: Live, row: E): E =>
  useSyncExternalStore(useFollow(live, row.id), () => live.patched(row))
