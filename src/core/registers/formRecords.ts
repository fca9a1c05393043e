import type { Entry, RegisterRecords } from './register.ts'

type Values = Record<string, unknown>

/** For a form alone, whose record is written in a way of its own. */
export const formRecords = <Row extends Entry>(
  add: (values: Values) => unknown,
  /** `seen`: what stood there when its writer opened the form. */
  change: (id: string, changed: Values, seen: Values) => unknown = () => {},
): RegisterRecords<Row> => ({
  scope: 'of',
  useList: () => {
    throw new Error('This form has no list.')
  },
  add: async ({ of: _, ...values }: Values) => add(values),
  update: async () => {},
  merge: async ({ id, ...changed }: Values & Entry, seen: Values) => change(id, changed, seen),
  remove: async () => {},
})
