import { expect, it } from 'vitest'
import { textOfPage } from './textOfPage.ts'

it('reads the words of a page, and one whose tags never end', () => {
  const page =
    '<!doctype html><style>p > a {}</style><h1 class="a">Northwind</h1>\n<script>if (1<2) "</p>"</script><p>Oslo,<br>Norway'
  expect(textOfPage(page)).toBe('Northwind Oslo, Norway')
  expect(textOfPage(`Ltd. ${'<script '.repeat(400_000)}`)).toBe('Ltd.')
  expect(textOfPage('<'.repeat(3_000_000))).toBe('')
})
