import { existsSync, rmSync, statfsSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { isDiskFull } from './engine.ts'

const spareSize = 32 * 1024 * 1024
/** What a start needs of it, and how much of the rest is lent at once. */
const leastSpare = (spareSize / 4) * 3
const lent = 1024 * 1024
/** More than the spare, or giving that back would look like room to write. */
const leastRoom = 2 * spareSize

/**
 * PostgreSQL stops for good when its log can't grow, and even a start needs some of the disk. So
 * writing ends before the disk is full, and a spare file is given up when a start needs its room.
 */
export function diskRoom(folder: string) {
  const spare = `${folder}.spare`
  const sizeOfSpare = () => (existsSync(spare) ? statSync(spare).size : 0)
  const room = () => {
    const { bavail, bsize } = statfsSync(folder)
    return bavail * bsize
  }
  const hasRoomFor = (bytes: number) => room() >= leastRoom + bytes
  const isFull = () => !hasRoomFor(0)
  return {
    hasRoomFor,
    isFull,
    /** Whether there is still some for PostgreSQL's own log. */
    hasRoomForLog: () => hasRoomFor(-spareSize),
    giveUpSpare() {
      if (isFull()) rmSync(spare, { force: true })
    },
    /** Gives up a little of the spare for reads on a disk without any room, and says whether it could. */
    lendSome(): boolean {
      const size = sizeOfSpare()
      if (size < leastSpare + lent) return false
      truncateSync(spare, size - lent)
      return true
    },
    /** On a full disk it is what the start left over, or reads would use that up and the next start fail. */
    keepSpare() {
      const size = Math.min(spareSize, room() - lent)
      if (sizeOfSpare() >= size) return
      try {
        writeFileSync(spare, Buffer.alloc(size))
      } catch (error) {
        // Others took the room meanwhile: a smaller one is better than none.
        if (!isDiskFull(error)) throw error
      }
    },
  }
}
