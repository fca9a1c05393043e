// @vitest-environment jsdom
import { render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it } from 'vitest'
import { ConfirmHost } from '#core/ui/confirm.tsx'
import { TooltipProvider } from '#core/ui/Tooltip.tsx'
import Rules from './Rules.gallery.tsx'

it('hands out ready-made rules switched off, and on only once nothing is open', async () => {
  const user = userEvent.setup()
  render(
    <TooltipProvider>
      <Rules />
      <ConfirmHost />
    </TooltipProvider>,
  )
  await user.click(screen.getByRole('button', { name: /Add Tell me before/ }))
  const isOn = () => screen.getByRole('switch', { name: 'Tell me before a contract expires is on' })
  expect(isOn().getAttribute('aria-checked')).toBe('false')

  // It doesn't say yet whom to tell.
  await user.click(isOn())
  const dialog = within(await screen.findByRole('dialog'))
  await user.click(dialog.getByRole('button', { name: 'Save' }))
  expect(await dialog.findByText('“Tell somebody” lacks something: Person.')).toBeTruthy()
  await user.click(dialog.getByRole('combobox', { name: 'Person' }))
  await user.click(await screen.findByRole('option', { name: 'Amara Okafor' }))
  await user.click(dialog.getByRole('button', { name: 'Save' }))
  await expect.poll(() => isOn().getAttribute('aria-checked')).toBe('true')
})
