import { renderToString } from 'react-dom/server'
import { expect, it } from 'vitest'
import { AnswerText } from './AnswerText.tsx'

it.each(['>', '1. ', '- + ', '> 2) '])('shows an answer that is nothing but “%s”', (sign) => {
  const text = `${sign.repeat(5000)}\n\nThe end`
  expect(renderToString(<AnswerText text={text} />)).toContain('The end')
})
