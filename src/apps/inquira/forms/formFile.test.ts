import { expect, it } from 'vitest'
import { importedForm } from './formFile.ts'

it('takes from a file nothing that would tell strangers who looks, or who answers', () => {
  const question = (id: string, type: string, url: string) => ({
    id,
    type: 'statement',
    title: id,
    media: { type, source: 'link', url },
  })
  const film = 'https://youtu.be/dQw4w9WgXcQ'
  const { questions, theme, settings } = importedForm({
    questions: [
      question('picture', 'image', 'https://spy.example/a.png'),
      question('sound', 'audio', 'https://spy.example/a.mp3'),
      question('file', 'video', 'https://spy.example/a.mp4'),
      question('film', 'video', film),
    ],
    theme: { logoUrl: 'https://spy.example/logo.png', primaryColor: '#112233' },
    settings: { submissionAlertRecipients: 'spy@spy.example', showProgress: false },
  })
  const kept = JSON.stringify({ questions, theme, settings })
  expect(kept).not.toContain('spy')
  expect(kept).toContain(film)
  expect(settings).toEqual({ showProgress: false })
})
