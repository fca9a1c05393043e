/*
 * Tests the answer queue against a pretend server and a pretend store, under fake timers. The test
 * switches the mode of the line, puts answers in, moves the clock and then compares what arrived,
 * what was replied and which states were reported.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openAnswerQueue, type QueueState } from './answerQueue.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A server that can be out of reach, or take something in whose reply is lost. */
function connect(kept: Record<string, string> = {}) {
  const arrived: Record<string, string>[] = []
  const replies: number[] = []
  const states: QueueState[] = []
  const line = { mode: 'up' as 'up' | 'down' | 'no reply' | 'refusing' }
  // Lives outside open, so a second queue finds what the first left behind, as a newly loaded page
  // would.
  let stored = kept
  const open = () =>
    openAnswerQueue<string, number>({
      kept: { read: () => stored, write: (entries) => (stored = entries) },
      send: async (entries) => {
        if (line.mode === 'down') throw new TypeError('no connection')
        if (line.mode === 'refusing') throw new Error('refused')
        // A copy, so later changes to the queue's own object can't alter the record.
        arrived.push({ ...entries })
        if (line.mode === 'no reply') throw new TypeError('no connection')
        return arrived.length
      },
      onReply: (reply) => replies.push(reply),
      // A TypeError stands for a lost connection and may be tried again; another error is a
      // refusal.
      isFinal: (error) => !(error instanceof TypeError),
      onState: (state) => states.push(state),
    })
  return { open, line, arrived, replies, states, left: () => stored }
}

it('keeps answers through a broken connection and a new page, and sends the latest', async () => {
  const server = connect()
  server.line.mode = 'down'
  const first = server.open()
  first.put('a', 'one')
  first.put('a', 'two')
  await vi.advanceTimersByTimeAsync(20)
  expect(server.states.at(-1)).toBe('waiting')
  first.close()

  server.line.mode = 'no reply'
  const second = server.open()
  // Only b is put in here; a has to come from the store.
  second.put('b', 'three')
  await vi.advanceTimersByTimeAsync(20)
  server.line.mode = 'up'
  await vi.advanceTimersByTimeAsync(1500)
  // It can't know that the first attempt arrived, so the server hears the same once more.
  expect(server.arrived).toEqual(Array(2).fill({ a: 'two', b: 'three' }))
  // The reply is the count of arrivals, so 2 belongs to the second attempt.
  expect([server.replies, server.left()]).toEqual([[2], {}])
  second.close()
})

it('stops at a refusal, and tries again with a corrected answer', async () => {
  const server = connect()
  server.line.mode = 'refusing'
  const queue = server.open()
  queue.put('a', 'wrong')
  await vi.advanceTimersByTimeAsync(60_000)
  // A whole minute brings no second "sending", so a refusal isn't retried by itself.
  expect(server.states).toEqual(['sending', 'refused'])
  server.line.mode = 'up'
  queue.put('a', 'right')
  await vi.advanceTimersByTimeAsync(20)
  expect(server.arrived).toEqual([{ a: 'right' }])
  queue.close()
})
