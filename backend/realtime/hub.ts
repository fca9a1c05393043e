import { z } from 'zod'
import { BadToken, callerOfToken } from '../callers.ts'
import type { BackendContext } from '../context.ts'
import type { Caller } from '../engine/engine.ts'
import { type ChannelRights, publicRights, rightsIn } from './channelRights.ts'
import {
  BadFrame,
  type Broadcast,
  type Message,
  readBroadcast,
  readText,
  writeBroadcast,
  writeText,
} from './frames.ts'
import { Presence, type PresenceDiff } from './presence.ts'
import { openRowChanges } from './rowChanges.ts'
import { BadFilter } from './rowFilter.ts'

/** The other end of a socket, whatever carries it. */
export interface Peer {
  send(data: string | Uint8Array): void
  close(code: number, reason: string): void
}

/** Everyone in one channel. A private and a public channel of the same name are two rooms. */
interface Room {
  members: Set<Member>
  presence: Presence
}

/** One page's place in one channel. */
interface Member {
  peer: Peer
  topic: string
  joinRef: string | null
  caller: Caller
  rights: ChannelRights
  isPrivate: boolean
  config: z.infer<typeof Join>['config']
  presenceKey: string
  stops: (() => void)[]
}

const Join = z.object({
  access_token: z.string().optional(),
  config: z.object({
    private: z.boolean().default(false),
    broadcast: z
      .object({ self: z.boolean().default(false), ack: z.boolean().default(false) })
      .default({ self: false, ack: false }),
    presence: z
      .object({ key: z.string().default(''), enabled: z.boolean().default(false) })
      .default({ key: '', enabled: false }),
    postgres_changes: z
      .array(
        z.object({
          event: z.enum(['*', 'INSERT', 'UPDATE', 'DELETE']),
          schema: z.string(),
          table: z.string().optional(),
          filter: z.string().optional(),
          select: z.array(z.string()).optional(),
        }),
      )
      .max(100)
      .default([]),
    postgres_changes_options: z.object({ wait: z.boolean().default(false) }).optional(),
  }),
})
const Track = z.object({
  event: z.enum(['track', 'untrack']),
  payload: z.record(z.string(), z.unknown()).default({}),
})
const Sent = z.object({
  event: z.string(),
  encoding: z.number(),
  content: z.instanceof(Uint8Array),
})
const NewToken = z.object({ access_token: z.string() })

const channelsPerPeer = 100
/** What a page may send in a second; beyond ten times as much it is cut off. */
const messagesPerSecond = 200

/** A request that can't be granted; the text is the answer. */
class Refused extends Error {}

export function openHub(context: BackendContext) {
  const rooms = new Map<string, Room>()
  const rowChanges = openRowChanges(context)
  let wishes = 0

  const roomId = (name: string, isPrivate: boolean) => `${isPrivate ? 'private' : 'public'}:${name}`
  const roomOf = (member: Member) => rooms.get(roomId(nameOf(member.topic), member.isPrivate))

  function tell(room: Room, diff: PresenceDiff | undefined) {
    if (!diff) return
    for (const member of room.members) {
      if (hearsPresence(member)) send(member, 'presence_diff', diff)
    }
  }

  function leave(member: Member) {
    for (const stop of member.stops) stop()
    const room = roomOf(member)
    if (!room?.members.delete(member)) return
    tell(room, room.presence.untrack(member))
    if (room.members.size === 0) rooms.delete(roomId(nameOf(member.topic), member.isPrivate))
  }

  /** Ends a place in a channel such that the page tries to join again, with its newest token. */
  function expel(member: Member, reason: string) {
    send(member, 'phx_error', { reason })
    leave(member)
  }

  /** Gives a broadcast to everyone in the channel but its sender, who can ask for it too. */
  function broadcast(name: string, isPrivate: boolean, message: Broadcast, sender?: Member) {
    const frame = writeBroadcast(`realtime:${name}`, message)
    for (const member of rooms.get(roomId(name, isPrivate))?.members ?? []) {
      const wanted = member === sender ? member.config.broadcast.self : true
      if (wanted && member.rights.hear.has('broadcast')) member.peer.send(frame)
    }
  }

  async function rightsOf(name: string, caller: Caller, isPrivate: boolean) {
    if (!isPrivate) return publicRights
    const rights = await rightsIn(name, caller, context.engine)
    if (rights.hear.size === 0) {
      throw new Refused(`You do not have permissions to read from this channel: ${name}`)
    }
    return rights
  }

  /** Subscribes to row changes. What can't be watched is told apart: the channel itself still works. */
  async function watchRows(member: Member) {
    const faults: string[] = []
    const ids = await Promise.all(
      member.config.postgres_changes.map(async (wish) => {
        const id = ++wishes
        const deliver = (data: object) => {
          if (isOver(member.caller)) expel(member, 'The access token has expired')
          else send(member, 'postgres_changes', { ids: [id], data })
        }
        try {
          member.stops.push(await rowChanges.watch(wish, () => member.caller, deliver))
        } catch (error) {
          context.log(`A page can't listen to changes in ${member.topic}`, error)
          faults.push(
            error instanceof BadFilter ? error.message : 'The backend could not watch these rows.',
          )
        }
        return { id, ...wish }
      }),
    )
    return { ids, faults }
  }

  function connect(peer: Peer, visitor: Caller) {
    const members = new Map<string, Member>()
    let open = true
    let queue = Promise.resolve()
    let second = 0
    let count = 0

    async function join({ joinRef, topic, payload }: Message, answer: Answer) {
      const { config, access_token } = read(Join, payload)
      if (!topic.startsWith('realtime:')) throw new Refused('A channel is named realtime:<name>')
      const before = members.get(topic)
      if (before) leave(before)
      else if (members.size >= channelsPerPeer) throw new Refused('Too many channels')

      const caller = access_token ? await callerOfToken(access_token, context) : visitor
      const rights = await rightsOf(nameOf(topic), caller, config.private)
      const member: Member = {
        peer,
        topic,
        joinRef,
        caller,
        rights,
        isPrivate: config.private,
        config,
        presenceKey: config.presence.key || crypto.randomUUID(),
        stops: [],
      }
      const { ids, faults } = await watchRows(member)
      if (!open || (faults.length > 0 && config.postgres_changes_options?.wait)) {
        leave(member)
        throw new Refused(faults.join(' '))
      }
      members.set(topic, member)
      const id = roomId(nameOf(topic), config.private)
      const room = rooms.get(id) ?? { members: new Set(), presence: new Presence() }
      rooms.set(id, room)
      room.members.add(member)

      answer({ postgres_changes: ids })
      if (hearsPresence(member)) send(member, 'presence_state', room.presence.state())
      if (ids.length > 0) {
        send(member, 'system', {
          extension: 'postgres_changes',
          channel: nameOf(topic),
          status: faults.length > 0 ? 'error' : 'ok',
          message: faults.join(' ') || 'Subscribed to PostgreSQL',
        })
      }
    }

    async function handle(message: Message) {
      const { topic, event, payload } = message
      const answer: Answer = (response, status = 'ok') => {
        const reply = { ...message, event: 'phx_reply', payload: { status, response } }
        peer.send(writeText(reply))
      }
      try {
        if (topic === 'phoenix' && event === 'heartbeat') return answer({})
        if (event === 'phx_join') return await join(message, answer)
        const member = members.get(topic)
        const room = member && roomOf(member)
        if (!member || !room?.members.has(member)) throw new Refused('Join the channel first')
        if (event === 'phx_leave') {
          members.delete(topic)
          leave(member)
          answer({})
        } else if (event === 'access_token') {
          const caller = await callerOfToken(read(NewToken, payload).access_token, context)
          member.rights = await rightsOf(nameOf(topic), caller, member.isPrivate)
          member.caller = caller
        } else if (event === 'presence') {
          if (!member.rights.speak.has('presence')) throw new Refused('You may only listen here')
          const { event: act, payload: facts } = read(Track, payload)
          const { presence } = room
          tell(
            room,
            act === 'track'
              ? presence.track(member, member.presenceKey, facts)
              : presence.untrack(member),
          )
          answer({})
        } else if (event === 'broadcast') {
          if (!member.rights.speak.has('broadcast')) throw new Refused('You may only listen here')
          broadcast(nameOf(topic), member.isPrivate, read(Sent, payload), member)
          if (member.config.broadcast.ack) answer({})
        } else {
          throw new Refused(`There is no event "${event}"`)
        }
      } catch (error) {
        const known = [Refused, BadFrame, BadToken].some((kind) => error instanceof kind)
        if (!known) context.log(`A message to ${topic} failed`, error)
        const reason = known ? (error as Error).message : 'The backend could not do this.'
        answer({ reason }, 'error')
        const member = members.get(topic)
        // Whoever lost the right to be here hears no more.
        if (event === 'access_token' && member) expel(member, reason)
      }
    }

    return {
      receive(data: string | Uint8Array) {
        const now = Math.floor(Date.now() / 1000)
        if (now !== second) [second, count] = [now, 0]
        if (++count > 10 * messagesPerSecond) return peer.close(1008, 'Too many messages')
        const refuse = (reason: string, to: Partial<Message> = {}) => {
          const blank = { joinRef: null, ref: null, topic: 'phoenix' }
          const payload = { status: 'error', response: { reason } }
          peer.send(writeText({ ...blank, ...to, event: 'phx_reply', payload }))
        }
        let message: Message
        try {
          message = typeof data === 'string' ? readText(data) : readBroadcast(data)
        } catch (error) {
          return refuse(error instanceof BadFrame ? error.message : 'The message is malformed.')
        }
        if (count > messagesPerSecond) return refuse('Too many messages', message)
        // One after the other, so that nothing overtakes the join that it depends on.
        queue = queue.then(() => handle(message))
      },
      expelExpired() {
        for (const member of members.values()) {
          if (isOver(member.caller) && roomOf(member)?.members.has(member)) {
            expel(member, 'The access token has expired')
          }
        }
      },
      gone() {
        open = false
        for (const member of members.values()) leave(member)
      },
    }
  }

  return {
    connect,
    broadcast,
    /** Whether someone may send to a channel without being in it. */
    async maySend(name: string, caller: Caller, isPrivate: boolean): Promise<boolean> {
      if (!isPrivate) return true
      return (await rightsIn(name, caller, context.engine)).speak.has('broadcast')
    },
  }
}

export type Hub = ReturnType<typeof openHub>
type Answer = (response: object, status?: 'ok' | 'error') => void

const hubs = new WeakMap<BackendContext, Hub>()

/** The one hub of a backend, which its requests and its sockets share. */
export function hubOf(context: BackendContext): Hub {
  const hub = hubs.get(context) ?? openHub(context)
  hubs.set(context, hub)
  return hub
}

const nameOf = (topic: string) => topic.replace(/^realtime:/, '')

const hearsPresence = ({ config, rights }: Member) =>
  config.presence.enabled && rights.hear.has('presence')

const send = ({ peer, joinRef, topic }: Member, event: string, payload: object) =>
  peer.send(writeText({ joinRef, ref: null, topic, event, payload }))

const isOver = ({ claims }: Caller) => Number(claims?.exp ?? Infinity) * 1000 < Date.now()

function read<T>(schema: z.ZodType<T>, payload: unknown): T {
  const result = schema.safeParse(payload)
  if (result.success) return result.data
  const [issue] = result.error.issues
  throw new Refused(`The message can't be read: ${issue?.path.join('.')} ${issue?.message}`)
}
