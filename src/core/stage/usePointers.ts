import type { RealtimeChannel } from '@supabase/supabase-js'
import { useEffect, useMemo, useRef } from 'react'
import { supabase } from '#core/data/client.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { isObject, readList, readNumber, readText } from '#lib/read.ts'
import type { Point } from '#lib/shapes/box.ts'
import { pauseFor, placeOn, type TimedPoint, thinned } from './pointerTraffic.ts'
import { openValue, type Value } from './value.ts'

/** Somebody else's pointer, as far as they let it be seen. */
export interface SharedPointer extends Point {
  userId: string
  chatMessage: string
  /** "laser" leaves a trail, "spotlight" darkens everything else. */
  mode: string
  /** The part of the board that they see. */
  seen?: { x: number; y: number; width: number; height: number }
}

export interface SharedReaction extends Point {
  id: string
  emoji: string
}

export interface Pointers {
  others: Value<ReadonlyMap<string, SharedPointer>>
  reactions: Value<readonly SharedReaction[]>
  /** Tells where the own pointer is, and what is seen around it. */
  move: (at: Point, seen: SharedPointer['seen']) => void
  say: (message: string) => void
  setMode: (mode: string) => void
  react: (emoji: string, at: Point) => void
}

/** Whoever is silent for so long isn't pointing at anything. */
const silence = 20_000
const reactionLife = 1800

interface Message {
  user: string
  path: readonly TimedPoint[]
  seen?: SharedPointer['seen']
  said?: string
  mode?: string
}

function readMessage(payload: unknown): Message | undefined {
  if (!isObject(payload)) return undefined
  const path = readList(payload.path).flatMap((point): TimedPoint[] => {
    const [x, y, after] = readList(point).map((part) => readNumber(part, 0))
    return x === undefined || y === undefined ? [] : [[x, y, after ?? 0]]
  })
  const { seen } = payload
  if (!path.length) return undefined
  return {
    user: readText(payload.user, ''),
    path,
    seen: isObject(seen) ? (seen as unknown as SharedPointer['seen']) : undefined,
    said: readText(payload.said, '').slice(0, 120),
    mode: readText(payload.mode, ''),
  }
}

/**
 * The pointers of all who have a record open, over a private channel that a migration opens:
 * `select app.open_channels('slatewell-pointers-', 'public.slatewell_boards')`. However many are there, they share one
 * small part of what the server takes in a second: each message brings the whole way since the last one.
 */
export function usePointers(prefix: string, recordId: string, people: number): Pointers {
  const userId = useAuth().user?.id
  const channel = useRef<RealtimeChannel>(undefined)
  const count = useRef(people)
  count.current = people
  const held = useMemo(() => {
    const others = openValue<ReadonlyMap<string, SharedPointer>>(new Map())
    const reactions = openValue<readonly SharedReaction[]>([])
    const ways = new Map<string, { path: readonly TimedPoint[]; began: number; heard: number }>()
    let own: { path: [number, number, number][]; began: number } = { path: [], began: 0 }
    let last = { at: { x: 0, y: 0 }, seen: undefined as SharedPointer['seen'] }
    let said = ''
    let mode = ''
    let sentAt = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    let frame = 0

    const play = () => {
      frame = 0
      const now = performance.now()
      const next = new Map(others.get())
      let isMoving = false
      for (const [id, { path, began, heard }] of ways) {
        const pointer = next.get(id)
        const { at, isDone } = placeOn(path, now - began)
        if (pointer) next.set(id, { ...pointer, ...at })
        if (!isDone) isMoving = true
        if (now - heard < silence) continue
        ways.delete(id)
        next.delete(id)
      }
      others.set(next)
      if (isMoving) frame = requestAnimationFrame(play)
    }
    const send = () => {
      timer = undefined
      if (!channel.current) return
      const { x, y } = last.at
      const path = own.path.length ? thinned(own.path) : [[x, y, 0]]
      own = { path: [], began: 0 }
      sentAt = performance.now()
      void channel.current.send({
        type: 'broadcast',
        event: 'move',
        payload: { user: userId, path, seen: last.seen, said, mode },
      })
    }
    const sendSoon = () => {
      const now = performance.now()
      const moving = [...ways.values()].filter(({ heard }) => now - heard < 2000).length + 1
      // Alone on a board, nobody listens.
      if (count.current < 2 || timer) return
      timer = setTimeout(send, Math.max(0, sentAt + pauseFor(count.current, moving) - now))
    }
    const show = ({ emoji, x, y }: Omit<SharedReaction, 'id'>) => {
      const reaction = { id: crypto.randomUUID(), emoji, x, y }
      reactions.set([...reactions.get().slice(-40), reaction])
      setTimeout(
        () => reactions.set(reactions.get().filter((each) => each !== reaction)),
        reactionLife,
      )
    }
    return {
      show,
      hear(payload: unknown) {
        const message = readMessage(payload)
        if (!message?.user || message.user === userId) return
        const { user, path, seen, said: chatMessage = '', mode: theirs = '' } = message
        const now = performance.now()
        ways.set(user, { path, began: now, heard: now })
        const [x, y] = path[0]!
        const before = others.get().get(user)
        const pointer = {
          userId: user,
          x: before?.x ?? x,
          y: before?.y ?? y,
          chatMessage,
          mode: theirs,
          seen,
        }
        others.set(new Map(others.get()).set(user, pointer))
        frame ||= requestAnimationFrame(play)
      },
      end() {
        clearTimeout(timer)
        cancelAnimationFrame(frame)
        ways.clear()
        others.set(new Map())
      },
      api: {
        others,
        reactions,
        move(at: Point, seen: SharedPointer['seen']) {
          const now = performance.now()
          last = { at, seen }
          if (!own.path.length) own.began = now
          const round = (value: number) => Math.round(value * 10) / 10
          own.path.push([round(at.x), round(at.y), Math.round(now - own.began)])
          sendSoon()
        },
        say(message: string) {
          said = message
          sendSoon()
        },
        setMode(next: string) {
          mode = next
          sendSoon()
        },
        react(emoji: string, at: Point) {
          show({ emoji, ...at })
          void channel.current?.send({
            type: 'broadcast',
            event: 'react',
            payload: { emoji, ...at },
          })
        },
      },
    }
  }, [userId])
  useEffect(() => {
    if (!userId || !recordId) return
    const live = supabase.channel(prefix + recordId, { config: { private: true } })
    channel.current = live
    live
      .on('broadcast', { event: 'move' }, ({ payload }) => held.hear(payload))
      .on('broadcast', { event: 'react' }, ({ payload }) => {
        const { emoji, x, y } = isObject(payload) ? payload : {}
        const text = readText(emoji, '').slice(0, 8)
        if (text) held.show({ emoji: text, x: readNumber(x, 0), y: readNumber(y, 0) })
      })
      .subscribe()
    return () => {
      channel.current = undefined
      held.end()
      void supabase.removeChannel(live)
    }
  }, [prefix, recordId, userId, held])
  return held.api
}
