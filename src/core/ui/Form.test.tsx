// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useEffect, useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { notationOf } from '#lib/notation.ts'
import { Button } from './Button.tsx'
import { CurrencyPicker } from './CurrencyPicker.tsx'
import { ConfirmHost } from './confirm.tsx'
import { DatePicker } from './DatePicker.tsx'
import { Dialog } from './Dialog.tsx'
import { Field } from './Field.tsx'
import { Form, type FormErrors } from './Form.tsx'
import { Input } from './Input.tsx'
import { NotationProvider } from './NotationProvider.tsx'
import { NumericInput } from './NumericInput.tsx'
import { Select } from './Select.tsx'
import { TabPanel, Tabs } from './Tabs.tsx'

afterEach(cleanup)

function ShareClassForm({ onSave }: { onSave: () => Promise<FormErrors | undefined> }) {
  const [shares, setShares] = useState('')
  const [day, setDay] = useState<string | null>(null)
  return (
    <Form onSubmit={onSave}>
      <Field label="Name" name="name">
        <Input required />
      </Field>
      <Field label="Shares" name="shares">
        <NumericInput
          value={shares}
          onChange={setShares}
          suffix={<CurrencyPicker variant="adornment" value="EUR" onChange={() => {}} />}
        />
      </Field>
      <Field label="Date" name="day">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      <output>{`${shares} on ${day}`}</output>
      <Button type="submit">Save</Button>
    </Form>
  )
}

it('sends once, however often Enter is pressed, and takes the user to the first mistake', async () => {
  const user = userEvent.setup()
  let answer: (errors?: FormErrors) => void = () => {}
  const save = vi.fn(() => new Promise<FormErrors | undefined>((done) => (answer = done)))
  render(<ShareClassForm onSave={save} />)

  await user.type(screen.getByLabelText('Name'), '{Enter}')
  expect(save).not.toHaveBeenCalled()

  await user.type(screen.getByLabelText('Name'), 'Common{Enter}{Enter}')
  await user.click(screen.getByRole('button', { name: 'Save' }))
  expect(save).toHaveBeenCalledOnce()

  answer({ shares: 'More than the company has authorised.' })
  const shares = screen.getByLabelText('Shares')
  await vi.waitFor(() => expect(document.activeElement).toBe(shares))
  expect(shares.getAttribute('aria-invalid')).toBe('true')
  expect(screen.getByText('More than the company has authorised.')).toBeTruthy()
})

it('says why saving failed and keeps what was typed', async () => {
  const user = userEvent.setup()
  render(<ShareClassForm onSave={() => Promise.reject(new Error('The connection was lost.'))} />)
  await user.type(screen.getByLabelText('Name'), 'Common{Enter}')
  expect((await screen.findByRole('alert')).textContent).toBe('The connection was lost.')
  expect(screen.getByLabelText<HTMLInputElement>('Name').value).toBe('Common')
})

it('holds plain numbers and days, and shows them as people read them', async () => {
  const user = userEvent.setup()
  const save = vi.fn(async () => undefined)
  render(<ShareClassForm onSave={save} />)
  const shares = screen.getByLabelText<HTMLInputElement>('Shares')
  const day = screen.getByLabelText<HTMLInputElement>('Date')

  await user.type(shares, '1234567')
  expect(shares.value).toBe('1234567')
  await user.type(day, '2027-05-04')
  expect(shares.value).toBe('1,234,567')
  await user.tab()
  expect(day.value).toBe('May 4, 2027')
  expect(screen.getByRole('status').textContent).toBe('1234567 on 2027-05-04')

  await user.type(screen.getByLabelText('Name'), 'Common')
  await user.clear(day)
  await user.type(day, 'soon{Enter}')
  expect(save).not.toHaveBeenCalled()
  expect(screen.getByText(/That is no date/)).toBeTruthy()

  await user.clear(day)
  await user.type(day, '1/2/2027')
  expect(screen.queryByText(/That is no date/)).toBeNull()
  await user.keyboard('{Enter}')
  expect(save).toHaveBeenCalledOnce()
})

function PriceForm({ onSave }: { onSave: (price: string) => void }) {
  const [price, setPrice] = useState('1234.5')
  return (
    <Form onSubmit={() => onSave(price)}>
      <NumericInput aria-label="Price" step="any" value={price} onChange={setPrice} />
      <Button type="submit">Save</Button>
    </Form>
  )
}

it('reads figures as the company writes them, and sends none that could mean two things', async () => {
  const user = userEvent.setup()
  const save = vi.fn()
  render(
    <NotationProvider notation={notationOf('de-DE')}>
      <PriceForm onSave={save} />
    </NotationProvider>,
  )
  const price = screen.getByLabelText<HTMLInputElement>('Price')
  expect(price.value).toBe('1.234,5')
  await user.tab()
  await user.keyboard('1000.500')
  await user.tab()
  expect(price.value).toBe('1000.500')
  expect(screen.getByText(/can be read in two ways/).textContent).toContain('1.234,50')
  await user.click(screen.getByRole('button', { name: 'Save' }))
  expect(save).not.toHaveBeenCalled()

  await user.clear(price)
  await user.type(price, '0,25{Enter}')
  expect(save).toHaveBeenCalledExactlyOnceWith('0.25')
})

function LengthForm() {
  const [minutes, setMinutes] = useState(30)
  return (
    <>
      <NumericInput
        aria-label="Minutes"
        value={String(minutes)}
        onChange={(text) => text && setMinutes(Math.max(5, Number(text)))}
      />
      <Button onClick={() => setMinutes(60)}>An hour</Button>
    </>
  )
}

it('lets people type a number in a field that always has an allowed one', async () => {
  const user = userEvent.setup()
  render(<LengthForm />)
  const minutes = screen.getByLabelText<HTMLInputElement>('Minutes')
  await user.clear(minutes)
  expect(minutes.value).toBe('')
  await user.type(minutes, '45')
  expect(minutes.value).toBe('45')
  await user.click(screen.getByRole('button', { name: 'An hour' }))
  expect(minutes.value).toBe('60')
  await user.clear(minutes)
  await user.tab()
  expect(minutes.value).toBe('60')
})

function CurrencyForm() {
  const [currency, setCurrency] = useState<string | null>(null)
  useEffect(() => setCurrency('eur'), [])
  return (
    <Field label="Currency">
      <Select
        value={currency}
        options={[
          { value: 'eur', label: 'Euro' },
          { value: 'gbp', label: 'Pound' },
        ]}
        onValueChange={setCurrency}
      />
    </Field>
  )
}

it('lets a dialog go in which only a default was filled in', async () => {
  const user = userEvent.setup()
  render(
    <>
      <ConfirmHost />
      <Dialog title="New account" trigger={<Button>Open</Button>}>
        <CurrencyForm />
      </Dialog>
    </>,
  )
  await user.click(screen.getByRole('button', { name: 'Open' }))
  await vi.waitFor(() => expect(document.querySelector('[data-dirty]')).toBeTruthy())
  await user.keyboard('{Escape}')
  await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
})

it('asks before Escape throws away what was typed in a dialog', async () => {
  const user = userEvent.setup()
  render(
    <>
      <ConfirmHost />
      <Dialog title="New class" trigger={<Button>Open</Button>}>
        <ShareClassForm onSave={async () => undefined} />
      </Dialog>
    </>,
  )
  const open = () => user.click(screen.getByRole('button', { name: 'Open' }))
  await open()
  await user.keyboard('{Escape}')
  await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())

  await open()
  await user.type(screen.getByLabelText('Name'), 'Common')
  await user.keyboard('{Escape}')
  await user.click(await screen.findByRole('button', { name: 'Keep editing' }))
  expect(screen.getByLabelText<HTMLInputElement>('Name').value).toBe('Common')

  await vi.waitFor(() => expect(screen.queryByRole('alertdialog')).toBeNull())
  await user.keyboard('{Escape}')
  await user.click(await screen.findByRole('button', { name: 'Discard' }))
  await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
})

it('asks for what was typed behind another tab too, and not for a mere look there', async () => {
  const user = userEvent.setup()
  render(
    <>
      <ConfirmHost />
      <Dialog title="New holder" trigger={<Button>Open</Button>}>
        <Tabs
          label="Holder"
          tabs={[
            { value: 'who', label: 'Who' },
            { value: 'what', label: 'What' },
          ]}
        >
          <TabPanel value="who">
            <CurrencyForm />
            <ShareClassForm onSave={async () => undefined} />
          </TabPanel>
          <TabPanel value="what">Shares</TabPanel>
        </Tabs>
      </Dialog>
    </>,
  )
  const open = () => user.click(screen.getByRole('button', { name: 'Open' }))
  const look = () => user.click(screen.getByRole('tab', { name: 'What' }))
  await open()
  await vi.waitFor(() => expect(document.querySelector('[data-dirty]')).toBeTruthy())
  await look()
  await user.keyboard('{Escape}')
  await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())

  await open()
  await user.type(screen.getByLabelText('Name'), 'Common')
  await look()
  await user.keyboard('{Escape}')
  await screen.findByRole('button', { name: 'Keep editing' })
})
