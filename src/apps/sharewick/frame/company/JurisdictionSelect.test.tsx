// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { JurisdictionSelect } from './JurisdictionSelect.tsx'

afterEach(cleanup)

function Form({ onCommit }: { onCommit: (jurisdiction: string) => void }) {
  const [value, setValue] = useState('Republic of Elsewhere')
  return <JurisdictionSelect value={value} onChange={setValue} onCommit={onCommit} />
}

it('takes a jurisdiction from the list or in one’s own words', async () => {
  const onCommit = vi.fn()
  render(<Form onCommit={onCommit} />)
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('Republic of Elsewhere')

  await userEvent.click(screen.getByRole('button', { name: 'Pick from list' }))
  expect(screen.getByRole('combobox').textContent).toContain('Select jurisdiction')

  await userEvent.click(screen.getByRole('combobox'))
  await userEvent.click(await screen.findByRole('option', { name: 'Delaware' }))
  expect(onCommit).toHaveBeenLastCalledWith('Delaware')

  await userEvent.click(screen.getByRole('combobox'))
  await userEvent.click(await screen.findByRole('option', { name: 'Other (type your own)…' }))
  const field = screen.getByRole<HTMLInputElement>('textbox')
  expect([field.value, document.activeElement]).toEqual(['', field])
  onCommit.mockClear()
  await userEvent.type(field, 'Elba')
  expect(onCommit).not.toHaveBeenCalled()
  await userEvent.tab()
  expect(onCommit).toHaveBeenCalledWith('Elba')
})

it('takes no other country for one that it doesn’t list', async () => {
  const onCommit = vi.fn()
  render(<Form onCommit={onCommit} />)
  await userEvent.click(screen.getByRole('button', { name: 'Pick from list' }))
  await userEvent.click(screen.getByRole('combobox'))
  await userEvent.keyboard('Hungary{Enter}')
  expect(onCommit).not.toHaveBeenCalled()
  await userEvent.keyboard('{Escape}')
  await userEvent.click(screen.getByRole('combobox'))
  await userEvent.keyboard('United King{Enter}')
  expect(onCommit).toHaveBeenLastCalledWith('England & Wales')
})
