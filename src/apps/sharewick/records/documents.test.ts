// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react'
import { createElement, type ReactNode } from 'react'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { connect } from '#core/data/client.ts'
import { queryClient } from '#core/data/queries.ts'
import { openTestBackend, type TestBackend } from '../../../../tests/ground/backend.ts'
import { useEquityDocuments } from './documents.ts'

const remove = vi.hoisted(() => vi.fn(async (_keys: string[]) => ({ error: new Error('Offline') })))
vi.mock('#core/files/s3Bucket.ts', () => ({ s3Bucket: () => ({ remove }) }))
vi.mock('#core/workspaces/WorkspaceProvider.tsx', () => ({ useWorkspace: () => ({}) }))

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterAll(() => backend.close())

it('keeps the file of a document that may not be deleted', async () => {
  const [ann, ben] = [await backend.user('ann'), await backend.user('ben')]
  const workspaceId = await backend.workspace(ann, [[ben, 'viewer']])
  const companyId = await backend.company(ann, workspaceId)
  const file_url = `https://orvane-hub.s3.amazonaws.com/${workspaceId}/sharewick/deed.pdf`
  connect(ann.client)
  const { result } = renderHook(() => useEquityDocuments(companyId), {
    wrapper: ({ children }: { children: ReactNode }) =>
      createElement(QueryClientProvider, { client: queryClient }, children),
  })
  await act(() => result.current.addDocument({ company_id: companyId, title: 'Deed', file_url }))
  await waitFor(() => expect(result.current.documents).toHaveLength(1))
  const [deed] = result.current.documents

  connect(ben.client)
  await expect(result.current.deleteDocument(deed!)).rejects.toThrow("wasn't saved")
  expect(remove).not.toHaveBeenCalled()

  // A store that fails leaves a file behind, but no document.
  connect(ann.client)
  await act(() => result.current.deleteDocument(deed!))
  expect(remove).toHaveBeenCalledWith(['deed.pdf'])
  await waitFor(() => expect(result.current.documents).toEqual([]))
})
