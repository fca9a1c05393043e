// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { UnsavedChangesGuard } from './UnsavedChangesGuard.tsx'
import { useEdits } from './useEdits.ts'

it('keeps what is typed while a save is under way', async () => {
  const stored = { subject: '', text: '' }
  const { result } = renderHook(() => useEdits('a newsletter', stored), {
    wrapper: UnsavedChangesGuard,
  })
  act(() => result.current.edit({ subject: 'News', text: 'Dear' }))
  const { settle } = result.current
  act(() => result.current.edit({ text: 'Dear reader' }))
  await act(() => settle())
  expect(result.current.values).toEqual({ subject: '', text: 'Dear reader' })
  expect(result.current.opened).toEqual({ subject: '', text: 'Dear' })
})
