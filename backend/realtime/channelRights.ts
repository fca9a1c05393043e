import type { Caller, Engine } from '../engine/engine.ts'

type Feature = 'broadcast' | 'presence'

export interface ChannelRights {
  hear: Set<Feature>
  speak: Set<Feature>
}

const features = ['broadcast', 'presence'] as const

/** Everyone may do everything in a public channel, whose name is all it takes to join. */
export const publicRights: ChannelRights = { hear: new Set(features), speak: new Set(features) }

/** What the row rules of `realtime.messages` let someone do in a private channel. */
export async function rightsIn(
  topic: string,
  caller: Caller,
  engine: Engine,
): Promise<ChannelRights> {
  const name = "select set_config('realtime.topic', $1, true)"
  const heard = await engine.as(caller, async (db) => {
    await db.query(name, [topic])
    return db.query<{ extension: Feature }>('select extension from realtime.messages')
  })
  const undo = new Error('Only a question')
  const maySpeak = (feature: Feature) =>
    engine
      .as(caller, async (db) => {
        await db.query(name, [topic])
        await db.query('insert into realtime.messages (topic, extension) values ($1, $2)', [
          topic,
          feature,
        ])
        throw undo
      })
      .catch((error) => {
        if (error !== undo && error.code !== '42501') throw error
        return error === undo
      })
  const spoken = await Promise.all(features.map(maySpeak))
  return {
    hear: new Set(heard.rows.map((row) => row.extension)),
    speak: new Set(features.filter((_, i) => spoken[i])),
  }
}
