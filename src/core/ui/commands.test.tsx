// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { CommandButton } from './CommandControls.tsx'
import { CommandPalette } from './CommandPalette.tsx'
import { useCommands } from './commands.ts'
import { ConfirmHost, confirm } from './confirm.tsx'
import { useFinder } from './finders.ts'

afterEach(cleanup)

// What the palette's list measures and scrolls with, and jsdom lacks.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    unobserve() {}
    disconnect() {}
  },
)
Element.prototype.scrollIntoView ??= () => {}

function Screen({ send }: { send: () => unknown }) {
  const [palette, setPalette] = useState(false)
  const command = { id: 'send', label: 'Send invoice', shortcut: '⌘I', run: send }
  useCommands([command, { id: 'new', label: 'New invoice', shortcut: 'n', run: send }])
  return (
    <>
      <input aria-label="Search" />
      <CommandButton command={command} />
      <CommandPalette open={palette} onOpenChange={setPalette} />
    </>
  )
}

it('runs once at a time, wherever it is started', async () => {
  const user = userEvent.setup()
  let finish = () => {}
  const send = vi.fn(() => new Promise<void>((done) => (finish = done)))
  const { unmount } = render(<Screen send={send} />)

  await user.click(screen.getByRole('button', { name: 'Send invoice' }))
  fireEvent.keyDown(document.body, { key: 'i', ctrlKey: true })
  expect(send).toHaveBeenCalledOnce()
  expect(screen.getByRole('button', { name: 'Send invoice' }).ariaBusy).toBe('true')

  finish()
  await vi.waitFor(() => expect(screen.getByRole('button').ariaBusy).toBeNull())
  fireEvent.keyDown(document.body, { key: 'i', ctrlKey: true })
  expect(send).toHaveBeenCalledTimes(2)
  finish()
  // With Shift a letter is another key.
  fireEvent.keyDown(document.body, { key: 'N', shiftKey: true })
  expect(send).toHaveBeenCalledTimes(2)

  unmount()
  fireEvent.keyDown(document.body, { key: 'n' })
  expect(send).toHaveBeenCalledTimes(2)
})

it('leaves letters to those who type, and keys to an open dialog', async () => {
  const user = userEvent.setup()
  const send = vi.fn()
  render(<Screen send={send} />)
  await user.type(screen.getByLabelText('Search'), 'norway')
  expect(send).not.toHaveBeenCalled()

  // The search itself is still loading.
  await user.keyboard('{Control>}k{/Control}')
  await user.type(await screen.findByRole('textbox', { name: 'Commands' }), 'new')
  const search = await screen.findByRole('combobox')
  expect(search).toHaveProperty('value', 'new')
  // The keys that opened it close it again.
  await user.keyboard('{Control>}k{/Control}')
  await vi.waitFor(() => expect(screen.queryByRole('combobox')).toBeNull())
  await user.keyboard('{Control>}k{/Control}')
  await user.type(await screen.findByRole('combobox'), 'new')
  await user.type(screen.getByRole('combobox'), ' inv{Enter}')
  await vi.waitFor(() => expect(send).toHaveBeenCalledOnce())
})

it('keeps a question that is asked before the page can show it', async () => {
  const user = userEvent.setup()
  const early = confirm({ title: 'Close the round?', confirmLabel: 'Close the round' })
  render(<ConfirmHost />)
  await user.click(await screen.findByRole('button', { name: 'Close the round' }))
  await expect(early).resolves.toBe(true)
})

it('answers a question that is replaced, or whose page goes away, with no', async () => {
  const user = userEvent.setup()
  const { unmount } = render(<ConfirmHost />)
  const first = confirm({ title: 'Delete the class?', confirmLabel: 'Delete' })
  const second = confirm({ title: 'Delete the round?', confirmLabel: 'Delete' })
  await expect(first).resolves.toBe(false)
  await user.click(await screen.findByRole('button', { name: 'Delete' }))
  await expect(second).resolves.toBe(true)

  const third = confirm({ title: 'Delete the grant?', confirmLabel: 'Delete' })
  await screen.findByText('Delete the grant?')
  unmount()
  await expect(third).resolves.toBe(false)
})

const companies = ['Acme', 'Accord', 'Halden']

function Finding({ opened }: { opened: (name: string) => void }) {
  useFinder({
    group: 'Companies',
    find: async ([word = '']) =>
      companies
        .filter((name) => name.toLowerCase().startsWith(word.toLowerCase()))
        .map((name) => ({ id: name, label: name, run: () => opened(name) })),
  })
  return <Screen send={() => opened('a command')} />
}

it('opens what was typed, also when Enter comes before it is found', async () => {
  const user = userEvent.setup()
  const opened = vi.fn()
  render(<Finding opened={opened} />)
  const search = async () => {
    fireEvent.keyDown(document.body, { key: 'k', ctrlKey: true })
    return screen.findByPlaceholderText(/What would you like/)
  }
  await user.type(await search(), 'ac')
  await screen.findByText('Acme')
  await user.keyboard('cord{Enter}')
  await vi.waitFor(() => expect(opened).toHaveBeenLastCalledWith('Accord'))
  await user.type(await search(), 'hal{Enter}')
  await vi.waitFor(() => expect(opened).toHaveBeenLastCalledWith('Halden'))
  // A command that is there already waits for nobody.
  await user.type(await search(), 'send{Enter}')
  await vi.waitFor(() => expect(opened).toHaveBeenLastCalledWith('a command'), 100)
  expect(opened).toHaveBeenCalledTimes(3)
})
