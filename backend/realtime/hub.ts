import type { BackendContext } from '../context.ts'
import type { Caller } from '../engine/engine.ts'
import { rightsIn } from './channelRights.ts'
import { connect } from './connect.ts'
import type { Broadcast } from './frames.ts'
import { openRooms, type Peer } from './rooms.ts'
import { openRowChanges } from './rowChanges.ts'

function openHub(context: BackendContext) {
  const rooms = openRooms()
  const rowChanges = openRowChanges(context)
  const connections = new Set<ReturnType<typeof connect>>()
  context.engine
    .listen('membership', (userId) => {
      // Whoever loses a role is told so on one of the channels that begin anew.
      rowChanges.inTurn(() => {
        for (const connection of connections) connection.startAgain(userId)
      })
    })
    .catch((error) => context.log('Changes of memberships are not heard', error))
  return {
    connect(peer: Peer, visitor: Caller) {
      const connection = connect(context, rooms, rowChanges, peer, visitor)
      const own = {
        ...connection,
        gone() {
          connections.delete(own)
          connection.gone()
        },
      }
      connections.add(own)
      return own
    },

    /** Sends to a channel from outside; false when the caller may not. */
    async broadcast(caller: Caller, name: string, isPrivate: boolean, message: Broadcast) {
      if (isPrivate && !(await rightsIn(name, caller, context.engine)).speak.has('broadcast')) {
        return false
      }
      rooms.broadcast(name, isPrivate, message)
      return true
    },
  }
}

const hubs = new WeakMap<BackendContext, ReturnType<typeof openHub>>()

/** The one place of a backend where its sockets and its requests meet. */
export function hubOf(context: BackendContext): ReturnType<typeof openHub> {
  const hub = hubs.get(context) ?? openHub(context)
  hubs.set(context, hub)
  return hub
}
