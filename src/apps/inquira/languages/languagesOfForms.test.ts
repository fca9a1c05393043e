import { expect, it } from 'vitest'
import { languagesOfForms } from './languagesOfForms.ts'

it('counts over all forms, also those that are written in a language or lack it', () => {
  const form = (id: string, language: string) => ({
    id,
    title: id,
    description: null,
    language,
    questions: [{ id: 'q', type: 'short_text', title: 'Name', required: false }],
  })
  const german = {
    form_id: 'a',
    language_code: 'de',
    is_active: false,
    // One of them is the text of a question that was deleted.
    string_keys: ['form.title', 'question.gone.title'],
    changed_at: '2027-01-01T10:00:00Z',
  }
  const found = languagesOfForms(
    [form('a', 'en'), form('b', 'de'), form('c', 'en')],
    [german],
    'en',
  )
  expect(found).toMatchObject([
    { code: 'en', isActive: true, progress: { done: 4, total: 6, percent: 66 } },
    {
      code: 'de',
      isActive: true,
      updatedAt: german.changed_at,
      progress: { done: 3, total: 6, percent: 50 },
      forms: [{ state: 'off' }, { state: 'own' }, { state: 'none' }],
    },
  ])
})
