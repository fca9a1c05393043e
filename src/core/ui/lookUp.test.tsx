// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { Button } from './Button.tsx'
import { CurrencyPicker } from './CurrencyPicker.tsx'
import { Form } from './Form.tsx'
import { useLookUp } from './lookUp.ts'

afterEach(cleanup)

function CustomerInput({ onFind }: { onFind: (id: string) => void }) {
  const [name, setName] = useState('')
  useLookUp(() => {
    if (!name) return undefined
    if (name === 'A') throw new Error('Choose which customer you mean by “A”.')
    return new Promise((done) => setTimeout(done, 20)).then(() => onFind(`id of ${name}`))
  })
  return <input aria-label="Customer" value={name} onChange={(e) => setName(e.target.value)} />
}

function CreditForm({ onSave }: { onSave: (saved: string) => void }) {
  const [customer, setCustomer] = useState('nobody')
  const [currency, setCurrency] = useState('USD')
  return (
    <Form onSubmit={() => onSave(`${customer}, ${currency}`)}>
      <CustomerInput onFind={setCustomer} />
      <CurrencyPicker value={currency} onChange={setCurrency} />
      <Button type="submit">Save</Button>
    </Form>
  )
}

it('saves what was typed a moment before, once it is looked up', async () => {
  const user = userEvent.setup()
  const save = vi.fn()
  render(<CreditForm onSave={save} />)
  await user.type(screen.getByLabelText('Customer'), 'A{Enter}')
  expect((await screen.findByRole('alert')).textContent).toMatch(/Choose which/)
  expect(save).not.toHaveBeenCalled()
  await user.type(screen.getByLabelText('Customer'), 'cme{Enter}')
  await vi.waitFor(() => expect(save).toHaveBeenCalledExactlyOnceWith('id of Acme, USD'))
})

it('takes the choice that somebody types before the list has the focus, or before it is closed', async () => {
  const user = userEvent.setup({ delay: null })
  const save = vi.fn()
  render(<CreditForm onSave={save} />)
  const currency = () => screen.getByRole('combobox', { name: 'Currency' })
  currency().focus()
  await user.keyboard('eur{Enter}')
  await vi.waitFor(() => expect(currency().textContent).toContain('EUR'))
  await user.click(currency())
  await user.keyboard('gbp')
  await user.click(screen.getByRole('button', { name: 'Save' }))
  await vi.waitFor(() => expect(save).toHaveBeenCalledExactlyOnceWith('nobody, GBP'))
})
