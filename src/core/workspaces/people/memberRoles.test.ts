import { expect, it } from 'vitest'
import { tellApart } from '../tellApart.ts'
import { openedBy } from './memberRoles.ts'

it('gives a role what narrower ones open, except what is for guests', () => {
  const app = { opens: { guest: 'their companies', viewer: 'reads', admin: 'all' } } as never
  expect(
    (['guest', 'viewer', 'editor', 'admin'] as const).map((role) => openedBy(role, app)),
  ).toEqual(['their companies', 'reads', 'reads', 'all'])
  expect(openedBy('guest', { opens: { viewer: 'reads' } } as never)).toBeUndefined()
})

it('tells workspaces of one name apart', () => {
  const list = ['Lindenhof', 'Mill', ' lindenhof'].map((name, i) => ({ id: `${i}`, name }))
  expect([...tellApart(list).values()]).toEqual(['Lindenhof', 'Mill', ' lindenhof (2)'])
})
