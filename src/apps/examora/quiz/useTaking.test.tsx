// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import { useTaking } from './useTaking.ts'
import type { Running, SentAnswer, Taken } from './visit.ts'

/**
 * Also serves as ends_at in begin, so a test starts with its time just used up.
 */
const now = '2027-01-02T10:00:00Z'
const old = { answer: 'old', isFlagged: false, writer: 'phone', step: 1 }
const laptop = { answer: 'all of it', isFlagged: false, writer: 'laptop', step: 4 }
const sent: SentAnswer[] = []
/**
 * The stubbed reply refers to this very object, so a test can fill it after begin and have it
 * arrive with the next reply.
 */
const newer: Taken['newer'] = {}

beforeEach(() => {
  sent.length = 0
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    sent.push(...JSON.parse(body).answers)
    return Response.json({ state: 'running', ends_at: '2027-01-02T10:20:00Z', now, late: 0, newer })
  })
})

const begin = () =>
  renderHook(() =>
    useTaking('token', { ends_at: now, now, answers: { q: old } } as unknown as Running, () => {}),
  ).result

it('lets a newer answer from another window stand, and sends what was typed over the old one as overtaken', async () => {
  const taking = begin()
  newer.q = laptop
  act(() => taking.current.give('q', { ...old, answer: 'old and more' }))
  await waitFor(() => expect(taking.current.answers.q).toEqual(laptop))
  // The field had it when the newer one came.
  act(() => taking.current.give('q', { ...old, answer: 'old and more still' }))
  await waitFor(() => expect(sent).toHaveLength(2))
  // The first answer still builds on phone, step 1, which the server gave last. By the second,
  // that is laptop, step 4, so the same place counts as overtaken and is sent without naming a
  // predecessor.
  expect(sent.map(({ afterWriter }) => afterWriter)).toEqual(['phone', undefined])
  expect(taking.current.answers.q).toEqual(laptop)
})

it('asks the server once this device thinks that time is up', async () => {
  const taking = begin()
  expect(taking.current.clock.isUp).toBe(true)
  act(() => taking.current.endTime())
  // The reply puts the end 20 minutes after its own now, which turns isUp back to false.
  await waitFor(() => expect(taking.current.clock.isUp).toBe(false))
})
