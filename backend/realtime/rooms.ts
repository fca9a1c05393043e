import type { Caller } from '../engine/engine.ts'
import type { ChannelRights } from './channelRights.ts'
import { type Broadcast, writeBroadcast, writeText } from './frames.ts'
import type { JoinConfig } from './payloads.ts'
import { Presence, type PresenceDiff } from './presence.ts'

/** The other end of a socket, whatever carries it. */
export interface Peer {
  send(data: string | Uint8Array): void
  close(code: number, reason: string): void
}

/** One page's place in one channel. */
export interface Member {
  peer: Peer
  /** Without the prefix that the client library puts before every name. */
  name: string
  joinRef: string | null
  caller: Caller
  rights: ChannelRights
  config: JoinConfig
  presenceKey: string
  /** Where it is now; nowhere before it has joined and after it has left. */
  room?: Room
}

interface Room {
  id: string
  members: Set<Member>
  presence: Presence
}

export const prefix = 'realtime:'

export const send = ({ peer, joinRef, name }: Member, event: string, payload: object): void =>
  peer.send(writeText({ joinRef, ref: null, topic: prefix + name, event, payload }))

/** Who is in which channel, and what they tell each other there. */
export function openRooms() {
  const rooms = new Map<string, Room>()

  // Who joins a public channel must not hear a private one of the same name.
  const idOf = (name: string, isPrivate: boolean) => `${isPrivate ? 'private' : 'public'}:${name}`

  function tell(room: Room, diff: PresenceDiff | undefined) {
    if (!diff) return
    for (const member of room.members) {
      if (hearsPresence(member)) send(member, 'presence_diff', diff)
    }
  }

  return {
    enter(member: Member) {
      const id = idOf(member.name, member.config.private)
      const room = rooms.get(id) ?? { id, members: new Set(), presence: new Presence() }
      rooms.set(id, room)
      room.members.add(member)
      member.room = room
    },

    leave(member: Member) {
      const { room } = member
      if (!room) return
      member.room = undefined
      room.members.delete(member)
      tell(room, room.presence.untrack(member))
      if (room.members.size === 0) rooms.delete(room.id)
    },

    /** Tells a page who is there already. */
    introduce(member: Member) {
      if (member.room && hearsPresence(member)) {
        send(member, 'presence_state', member.room.presence.state())
      }
    },

    /** Shows a page's user to the others as described, or no longer. */
    present(member: Member, facts: Record<string, unknown> | undefined) {
      if (!member.room) return
      const { presence } = member.room
      tell(
        member.room,
        facts ? presence.track(member, member.presenceKey, facts) : presence.untrack(member),
      )
    },

    /** Gives a message to everyone in the channel but its sender, who can ask for it too. */
    broadcast(name: string, isPrivate: boolean, message: Broadcast, sender?: Member) {
      const frame = writeBroadcast(prefix + name, message)
      for (const member of rooms.get(idOf(name, isPrivate))?.members ?? []) {
        const wanted = member === sender ? member.config.broadcast.self : true
        if (wanted && member.rights.hear.has('broadcast')) member.peer.send(frame)
      }
    },
  }
}

export type Rooms = ReturnType<typeof openRooms>

const hearsPresence = ({ config, rights }: Member) =>
  config.presence.enabled && rights.hear.has('presence')
