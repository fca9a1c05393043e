// @vitest-environment jsdom
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { Suspense } from 'react'
import { it, vi } from 'vitest'
import { AppErrorBoundary } from './AppErrorBoundary.tsx'
import { lazyView } from './lazyView.ts'

it('loads a screen on the next try after the connection was lost', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const load = vi
    .fn()
    .mockRejectedValueOnce(new TypeError('Failed to fetch'))
    .mockResolvedValue({ default: () => <p>The ledger</p> })
  const Ledger = lazyView(load)
  render(
    <AppErrorBoundary>
      <Suspense>
        <Ledger />
      </Suspense>
    </AppErrorBoundary>,
  )
  await screen.findByText(/Check the connection/)
  await userEvent.click(screen.getByRole('button', { name: 'Try Again' }))
  await screen.findByText('The ledger')
})

it('shows at once what was brought ahead of time', async () => {
  const Ledger = lazyView(async () => ({ default: () => <p>The books</p> }))
  Ledger.preload()
  await Promise.resolve()
  await Promise.resolve()
  render(
    <Suspense fallback="Loading">
      <Ledger />
    </Suspense>,
  )
  screen.getByText('The books')
})
