import type { z } from 'zod'
import { sessionEnded } from '../auth/endedSessions.ts'
import { BadToken, callerOfToken } from '../callers.ts'
import type { BackendContext } from '../context.ts'
import type { Caller } from '../engine/engine.ts'
import { Closed, passGate } from '../gate.ts'
import { publicRights, rightsIn } from './channelRights.ts'
import { BadFrame, type Message, readBroadcast, readText, writeText } from './frames.ts'
import { Join, NewToken, Presented, Sent } from './payloads.ts'
import { type Member, type Peer, prefix, type Rooms, send } from './rooms.ts'
import type { RowChanges } from './rowChanges.ts'
import { BadFilter } from './rowFilter.ts'

const channelsPerPage = 100
const subscriptionsPerPage = 200
/** What a page may send in a second; with ten times as much it is cut off. */
const messagesPerSecond = 200

/** A request that can't be granted; the text is the answer. */
class Refused extends Error {}

/** Serves one page's socket: what it receives goes in here, and answers leave through the peer. */
export function connect(
  context: BackendContext,
  rooms: Rooms,
  rowChanges: RowChanges,
  peer: Peer,
  visitor: Caller,
) {
  const members = new Map<string, Member>()
  const subscriptions = new Map<Member, (() => void)[]>()
  let open = true
  let queue = Promise.resolve()
  let second = 0
  let count = 0
  let lastId = 0

  const isOver = ({ claims }: Caller) =>
    Number(claims?.exp ?? Infinity) * 1000 < Date.now() || sessionEnded(context, claims)

  const reply = (to: Partial<Message>, status: 'ok' | 'error', response: object) => {
    const { joinRef = null, ref = null, topic = 'phoenix' } = to
    peer.send(writeText({ joinRef, ref, topic, event: 'phx_reply', payload: { status, response } }))
  }

  function leave(member: Member) {
    for (const stop of subscriptions.get(member) ?? []) stop()
    subscriptions.delete(member)
    if (members.get(member.name) === member) members.delete(member.name)
    rooms.leave(member)
  }

  /** Ends a place in a channel such that the page joins again, with its newest token. */
  function expel(member: Member, reason: string) {
    send(member, 'phx_error', { reason })
    leave(member)
  }

  async function rightsOf(name: string, isPrivate: boolean, caller: Caller) {
    if (!isPrivate) return publicRights
    const rights = await rightsIn(name, caller, context.engine)
    if (rights.hear.size > 0) return rights
    throw new Refused(`You do not have permissions to read from this channel: ${name}`)
  }

  /** Whoever has left a workspace since hears no more of its private channels. */
  async function checkRights(member: Member) {
    if (!member.room) return
    try {
      member.rights = await rightsOf(member.name, true, member.caller)
    } catch (error) {
      if (error instanceof Refused) expel(member, error.message)
      else context.log(`The rights in ${member.name} could not be looked up`, error)
    }
  }

  /** Closed for maintenance, the system is silent, too. Its channels are joined again afterwards. */
  async function checkGate() {
    const [first] = members.values()
    if (!first) return
    try {
      if (await passGate(first.caller, context, false)) return
    } catch (error) {
      if (!(error instanceof Closed)) {
        return context.log('Whether the system is open could not be looked up', error)
      }
    }
    for (const member of members.values()) expel(member, 'The access has ended')
  }

  /** Subscribes to row changes and gives the reasons for what can't be watched. */
  async function subscribe(member: Member, firstId: number): Promise<string[]> {
    const stops: (() => void)[] = []
    subscriptions.set(member, stops)
    const faults = await Promise.all(
      member.config.postgres_changes.map(async (wish, i) => {
        const deliver = (data: object) => {
          if (isOver(member.caller)) expel(member, 'The access has ended')
          else send(member, 'postgres_changes', { ids: [firstId + i], data })
        }
        try {
          stops.push(await rowChanges.watch(wish, () => member.caller, deliver))
        } catch (error) {
          context.log(`A page can't listen to changes in ${member.name}`, error)
          return error instanceof BadFilter
            ? error.message
            : 'The backend could not watch these rows.'
        }
      }),
    )
    return faults.filter((fault) => fault !== undefined)
  }

  async function join(message: Message) {
    const { config, access_token } = read(Join, message.payload)
    if (!message.topic.startsWith(prefix)) throw new Refused(`A channel is named ${prefix}<name>`)
    const name = message.topic.slice(prefix.length)
    const before = members.get(name)
    if (before) leave(before)
    const watched = [...members.values()].reduce(
      (sum, m) => sum + m.config.postgres_changes.length,
      0,
    )
    if (
      members.size >= channelsPerPage ||
      watched + config.postgres_changes.length > subscriptionsPerPage
    ) {
      throw new Refused('Too many channels')
    }

    const caller = access_token ? await callerOfToken(access_token, context) : visitor
    await passGate(caller, context, false)
    const member: Member = {
      peer,
      name,
      joinRef: message.joinRef,
      caller,
      rights: await rightsOf(name, config.private, caller),
      config,
      presenceKey: config.presence.key || crypto.randomUUID(),
    }
    const wishes = config.postgres_changes.map((wish) => ({ id: ++lastId, ...wish }))
    const faults = await subscribe(member, wishes[0]?.id ?? 0)
    if (!open || (faults.length > 0 && config.postgres_changes_options?.wait)) {
      leave(member)
      throw new Refused(faults.join(' '))
    }
    members.set(name, member)
    rooms.enter(member)
    reply(message, 'ok', { postgres_changes: wishes })
    rooms.introduce(member)
    // The channel works all the same when some rows can't be watched.
    if (wishes.length > 0) {
      send(member, 'system', {
        extension: 'postgres_changes',
        channel: name,
        status: faults.length > 0 ? 'error' : 'ok',
        message: faults.join(' ') || 'Subscribed to PostgreSQL',
      })
    }
  }

  /** Handles an event of a channel that the page is in; true asks for an answer. */
  async function act(member: Member, { event, payload }: Message): Promise<boolean> {
    const { name, rights, config } = member
    if (event === 'phx_leave') {
      leave(member)
      return true
    }
    if (event === 'access_token') {
      try {
        const caller = await callerOfToken(read(NewToken, payload).access_token, context)
        member.rights = await rightsOf(name, config.private, caller)
        member.caller = caller
      } catch (error) {
        expel(member, (error as Error).message)
      }
      return false
    }
    if (event !== 'presence' && event !== 'broadcast') {
      throw new Refused(`There is no event "${event}"`)
    }
    if (!rights.speak.has(event)) throw new Refused('You may only listen in this channel')
    if (event === 'presence') {
      const { event: wish, payload: facts } = read(Presented, payload)
      rooms.present(member, wish === 'track' ? facts : undefined)
      return true
    }
    rooms.broadcast(name, config.private, read(Sent, payload), member)
    return config.broadcast.ack
  }

  async function handle(message: Message) {
    const { topic, event } = message
    try {
      if (topic === 'phoenix' && event === 'heartbeat') return reply(message, 'ok', {})
      if (event === 'phx_join') return await join(message)
      const member = members.get(topic.slice(prefix.length))
      if (!member) throw new Refused('Join the channel first')
      if (await act(member, message)) reply(message, 'ok', {})
    } catch (error) {
      const known = [Refused, BadFrame, BadToken, Closed].some((kind) => error instanceof kind)
      if (!known) context.log(`A message to ${topic} failed`, error)
      const reason = known ? (error as Error).message : 'The backend could not do this.'
      reply(message, 'error', { reason })
    }
  }

  return {
    receive(data: string | Uint8Array) {
      const now = Math.floor(Date.now() / 1000)
      if (now !== second) [second, count] = [now, 0]
      if (++count > 10 * messagesPerSecond) return peer.close(1008, 'Too many messages')
      let message: Message
      try {
        message = typeof data === 'string' ? readText(data) : readBroadcast(data)
      } catch (error) {
        return reply({}, 'error', { reason: (error as Error).message })
      }
      if (count > messagesPerSecond) return reply(message, 'error', { reason: 'Too many messages' })
      // One after the other, so that nothing overtakes the join that it depends on.
      queue = queue.then(() => handle(message))
    },
    /** To be called now and then: what someone may hear can end while they listen. */
    checkAccess() {
      for (const member of members.values()) {
        if (isOver(member.caller)) expel(member, 'The access has ended')
        else if (member.config.private) queue = queue.then(() => checkRights(member))
      }
      queue = queue.then(checkGate)
    },
    /** Has a page join again after its reader's place somewhere has changed, and so ask anew what they may read. */
    startAgain(userId: string) {
      for (const member of members.values()) {
        if (member.caller.claims?.sub === userId) expel(member, 'Your access has changed')
      }
    },
    gone() {
      open = false
      for (const member of members.values()) leave(member)
    },
  }
}

function read<T>(schema: z.ZodType<T>, payload: unknown): T {
  const result = schema.safeParse(payload)
  if (result.success) return result.data
  const [issue] = result.error.issues
  throw new Refused(`The message can't be read: ${issue?.path.join('.')} ${issue?.message}`)
}
