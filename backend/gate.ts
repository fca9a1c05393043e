import type { BackendContext } from './context.ts'
import type { Caller, Engine } from './engine/engine.ts'

/** The system is closed for maintenance; the message is what people are told meanwhile. */
export class Closed extends Error {
  readonly code = 'PT503'
  readonly detail = 'maintenance'
}

interface Known {
  /** Whether there is anything to check, by the database that says so. */
  isGuarded?: Promise<boolean>
  listening: Promise<unknown>
}

const answers = new WeakMap<Engine, Known>()

async function isGuarded(engine: Engine): Promise<boolean> {
  let known = answers.get(engine)
  if (!known) {
    const own: Known = {
      listening: engine.listen('gate', () => {
        own.isGuarded = undefined
      }),
    }
    known = own
    answers.set(engine, known)
    known.listening.catch(() => answers.delete(engine))
  }
  // Asked before that, the database could change its mind unheard.
  await known.listening
  known.isGuarded ??= engine
    .asOwner((db) => db.query<{ guarded: boolean }>('select app.is_guarded() as guarded'))
    .then(({ rows }) => rows[0]?.guarded ?? false)
  known.isGuarded.catch(() => answers.delete(engine))
  return known.isGuarded
}

/**
 * What every request passes first, as on a hosted project: the database refuses it while the system is closed, and
 * once a session has lasted long enough. While neither is set it isn't asked. False for a session that is over.
 */
export async function passGate(
  caller: Caller,
  { engine }: Pick<BackendContext, 'engine'>,
  whileClosed: boolean,
): Promise<boolean> {
  if (caller.role === 'service_role' || !(await isGuarded(engine))) return true
  try {
    await engine.statement(caller, 'select app.check_request()')
  } catch (error) {
    const { code, message } = error as { code?: string; message: string }
    if (code === 'PT401') return false
    if (code !== 'PT503') throw error
    if (!whileClosed) throw new Closed(message)
  }
  return true
}
