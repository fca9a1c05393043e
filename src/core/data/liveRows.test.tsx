// @vitest-environment jsdom
import { setTimeout } from 'node:timers/promises'
import { QueryClientProvider } from '@tanstack/react-query'
import { renderHook } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterAll, expect, it } from 'vitest'
import { openTestBackend } from '../../../tests/ground/backend.ts'
import { connect } from './client.ts'
import { queryClient } from './queries.ts'
import { defineRecords } from './records.ts'

const backend = await openTestBackend()
afterAll(() => backend.close())

const labels = defineRecords({
  table: 'workstep_labels',
  key: 'labels',
  scope: 'workspace_id',
  order: [['name', 'asc']],
})
const templates = defineRecords({
  table: 'workstep_templates',
  key: 'templates',
  scope: 'workspace_id',
  order: [['created_at', 'asc']],
})

const within = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
)

it('shows what a colleague adds to an open list, over one channel for the whole screen', async () => {
  const [ann, ben] = [await backend.user('ann'), await backend.user('ben')]
  const workspace_id = await backend.workspace(ann, [[ben, 'editor']])
  connect(ann.client)
  const open = () =>
    renderHook(() => [labels.useList(workspace_id), templates.useList(workspace_id)] as const, {
      wrapper: within,
    })
  const screen = open()
  await expect.poll(() => ann.client.getChannels()[0]?.state).toBe('joined')
  expect(ann.client.getChannels()).toHaveLength(1)

  const label = { workspace_id, name: 'Urgent', color: '#cc0000' }
  expect((await ben.client.from('workstep_labels').insert(label)).error).toBeNull()
  await expect.poll(() => screen.result.current[0].rows).toMatchObject([{ name: 'Urgent' }])

  // A window that nobody looks at reads nothing until somebody does.
  const look = (isHidden: boolean) => {
    Object.defineProperty(document, 'hidden', { value: isHidden, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  }
  look(true)
  await ben.client.from('workstep_labels').update({ name: 'Later' }).eq('name', 'Urgent')
  await setTimeout(500)
  expect(screen.result.current[0].rows).toMatchObject([{ name: 'Urgent' }])
  look(false)
  await expect.poll(() => screen.result.current[0].rows).toMatchObject([{ name: 'Later' }])

  // The next screen goes on listening; once it is gone, nobody does.
  screen.unmount()
  const next = open()
  expect(ann.client.getChannels()).toHaveLength(1)
  next.unmount()
  await expect.poll(() => ann.client.getChannels()).toEqual([])
})
