// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { callOutside } from './callOutside.ts'
import { OutsideMessage } from './OutsideMessage.tsx'
import { useTyped } from './useTyped.ts'
import { useVisitSession } from './useVisitSession.ts'

const answers = vi.fn<(request?: RequestInit) => Response>()
beforeEach(() => {
  vi.stubGlobal('fetch', async (_: string, request?: RequestInit) => answers(request))
})
afterEach(() => {
  cleanup()
  sessionStorage.clear()
  history.replaceState(null, '', '/')
  vi.unstubAllGlobals()
})

const functions = { requestCode: 'juriva-client', verifyCode: 'juriva-client' } as const
const open = () => renderHook(() => useVisitSession('link', functions)).result

it('still asks for the code after the phone dropped the page, until the code has run out', async () => {
  answers.mockImplementation(() => Response.json({ masked: 'u•••@example.com', minutes: 10 }))
  const first = open()
  await act(() => first.current.requestCode('Ulla@example.com'))
  cleanup()

  const again = open()
  expect(again.current).toMatchObject({ step: 'enter-code', maskedEmail: 'u•••@example.com' })
  answers.mockImplementation((request) => {
    expect(JSON.parse(String(request?.body))).toMatchObject({ email: 'ulla@example.com' })
    return Response.json({ sessionToken: 's', expiresAt: '2999-01-01' })
  })
  await act(() => again.current.verifyCode('123456'))
  expect(again.current.step).toBe('authenticated')
  act(() => again.current.signOut())
  cleanup()
  expect(open().current.step).toBe('request-email')
})

it('asks for nothing but the code where the letter with it leads, in a window of its own', () => {
  history.replaceState(null, '', '/matter/link#code-for=ulla%2B1%40example.com')
  expect(open().current).toMatchObject({ step: 'enter-code', email: 'ulla+1@example.com' })
  expect(location.hash).toBe('')
})

it('keeps what was typed through a reload, and nothing once it was sent', () => {
  const type = () => renderHook(() => useTyped('link', 'question', { name: '', text: '' })).result
  const typing = type()
  act(() => typing.current[1]({ name: 'Mia', text: 'The lamp' }))
  cleanup()
  const later = type()
  expect(later.current[0]).toEqual({ name: 'Mia', text: 'The lamp' })
  act(() => later.current[2]())
  cleanup()
  expect(type().current[0]).toEqual({ name: '', text: '' })
})

it('never takes an answer that broke off for an empty one', async () => {
  answers.mockImplementation(() => new Response('{"title":"Our off'))
  await expect(callOutside('offerly-page', { body: {} })).rejects.toThrow('no connection')
})

it('tries again by itself once the connection is back', () => {
  const retry = vi.fn()
  render(<OutsideMessage title="This can’t be shown" onRetry={retry} />)
  fireEvent(window, new Event('online'))
  expect(retry).toHaveBeenCalledTimes(1)
  expect(screen.getByRole('button', { name: 'Try again' })).toBeTruthy()
})
