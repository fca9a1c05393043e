import { expect, it } from 'vitest'
import { findConflicts } from './conflicts.ts'

it.each([
  ['Weißbäcker & Söhne GmbH', 'Weissbaecker und Soehne', 'conflict'],
  ['Jørgen Åkesson', 'Joergen Aakesson', 'conflict'],
  ['Müller Bau AG', 'Muller Bau', 'conflict'],
  ['Michael Baer', 'Ruth Ehlers', undefined],
])('finds the client %s on the other side as %s: %s', (client, other, severity) => {
  const known = [{ name: client, role: 'client', isOpen: true, ids: ['theirs'] }]
  const found = findConflicts([{ id: 'new', name: other, role: 'opposing' }], known)
  expect(found[0]?.severity).toBe(severity)
  if (severity) expect(found[0]?.reason).toContain(`(as “${client}”)`)
})
