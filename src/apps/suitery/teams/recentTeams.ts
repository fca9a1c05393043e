import { deviceRecord } from '#core/data/deviceRecord.ts'
import { readList } from '#lib/read.ts'

/** The teams opened last on this device, the latest first. */
export const recentTeams = deviceRecord<string[]>({
  key: 'suitery-recent-teams',
  read: (stored) => readList(stored).filter((id): id is string => typeof id === 'string'),
})

export const noteTeam = (id: string): void =>
  recentTeams.set([id, ...recentTeams.get().filter((each) => each !== id)].slice(0, 5))
