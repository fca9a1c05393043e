// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react'
import { createMemoryRouter, RouterProvider } from 'react-router'
import { expect, it, vi } from 'vitest'
import { defaultTheme } from '#lib/forms/form.ts'
import { languageOf } from '#lib/forms/languages.ts'
import { playerWords } from '#lib/forms/playerWords.ts'
import FormPage from './FormPage.tsx'

// Sends the only answer, has it refused, and expects the reason instead of the thanks, with the
// answer still there on the way back.
it('thanks nobody for answers that weren’t taken', async () => {
  const question = { id: 'name', type: 'short_text', title: 'Your name', required: true }
  const open = {
    version: 'v',
    form: {
      title: 'Party',
      questions: [question],
      theme: defaultTheme,
      settings: {},
      language: 'en',
    },
    languages: [languageOf('en')],
    translations: {},
    words: { en: playerWords('en') },
  }
  // Makes a new response for each call, since a body can be read just once.
  const reply = (body: object, status: number) => new Response(JSON.stringify(body), { status })
  // `FormPlayer` calls this and `scrollIntoView` when the question changes, and jsdom provides
  // neither.
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  Element.prototype.scrollIntoView = () => {}
  // The two requests are told apart by their body: opening the form sends a slug and a version,
  // while a step carries `isFinal`.
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) =>
    body.includes('isFinal') ? reply({ error: 'The party is full.' }, 410) : reply(open, 200),
  )
  const routes = [{ path: '/form/:slug', element: <FormPage /> }]
  render(
    <RouterProvider router={createMemoryRouter(routes, { initialEntries: ['/form/party'] })} />,
  )
  fireEvent.change(await screen.findByRole('textbox'), { target: { value: 'Ida' } })
  fireEvent.click(screen.getByRole('button', { name: 'Submit' }))
  await screen.findByText('The party is full.')
  expect(screen.queryByText(playerWords('en').thanks)).toBeNull()
  // This button belongs to the ending, which offers it once a refusal is known.
  fireEvent.click(screen.getByRole('button', { name: 'Back' }))
  expect(await screen.findByRole('textbox')).toHaveProperty('value', 'Ida')
})
