// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { type Column, DataTable } from './DataTable.tsx'
import { TooltipProvider } from './Tooltip.tsx'

afterEach(cleanup)

interface Holder {
  id: string
  name: string
  shares: number | null
}

const holders: Holder[] = [
  { id: 'a', name: 'Amara', shares: 100 },
  { id: 'b', name: 'Benedikt', shares: null },
  { id: 'c', name: 'Chidi', shares: 1000 },
  { id: 'd', name: 'Dolores', shares: 20 },
]

const columns: Column<Holder>[] = [
  { id: 'name', header: 'Holder', sort: (row) => row.name, cell: (row) => row.name },
  {
    id: 'shares',
    header: 'Shares',
    align: 'right',
    sort: (row) => row.shares,
    cell: (row) => row.shares,
  },
]

const idOf = (row: Holder) => row.id

type Props = Partial<Parameters<typeof DataTable<Holder>>[0]>

const table = (props: Props) => (
  <TooltipProvider>
    <DataTable
      label="Holders"
      columns={columns}
      rows={holders}
      rowId={idOf}
      empty="No holders yet"
      {...props}
    />
  </TooltipProvider>
)

const names = () =>
  screen
    .getAllByRole('row')
    .slice(1)
    .map((row) => (row as HTMLTableRowElement).cells[1]?.textContent)

it('deletes and clears by key what was selected with the mouse', async () => {
  const user = userEvent.setup()
  const remove = vi.fn()
  const selectionCommands = (rows: Holder[]) => [
    { id: 'remove', label: 'Delete', shortcut: 'Delete', run: () => remove(rows.map(idOf)) },
  ]
  render(table({ selectionCommands }))
  await user.click(screen.getAllByRole('checkbox')[2]!)
  await user.keyboard('{Delete}')
  expect(remove).toHaveBeenCalledExactlyOnceWith(['b'])
  await user.keyboard('{Escape}{Delete}')
  expect(remove).toHaveBeenCalledOnce()
})

it('selects a range as it is shown, and keeps the choice when the data is refreshed', async () => {
  const user = userEvent.setup()
  const archive = vi.fn()
  const selectionCommands = (rows: Holder[]) => [
    { id: 'archive', label: 'Archive', run: () => archive(rows.map(idOf)) },
  ]
  const { rerender } = render(table({ selectionCommands }))
  await user.click(screen.getByRole('button', { name: 'Shares' }))
  // The largest first, and those without a value last.
  expect(names()).toEqual(['Chidi', 'Amara', 'Dolores', 'Benedikt'])

  await user.click(screen.getByRole('checkbox', { name: 'Select Chidi' }))
  await user.keyboard('{Shift>}')
  await user.click(screen.getByRole('checkbox', { name: 'Select Dolores' }))
  await user.keyboard('{/Shift}')
  expect(screen.getByText('3 selected')).toBeTruthy()

  // Someone else deletes Amara and adds a holder above: the others stay chosen, and only they.
  const newcomer = { id: 'e', name: 'Emre', shares: 500 }
  rerender(
    table({ selectionCommands, rows: [newcomer, ...holders.slice(1).map((h) => ({ ...h }))] }),
  )
  expect(screen.getByText('2 selected')).toBeTruthy()
  await user.click(screen.getByRole('button', { name: 'Archive' }))
  expect(archive).toHaveBeenCalledWith(['c', 'd'])
})

it('is used with the keyboard alone', async () => {
  const user = userEvent.setup()
  const onOpen = vi.fn()
  const remove = vi.fn()
  render(
    table({
      onOpen,
      selectionCommands: () => [],
      rowCommands: (row) => [
        { id: `delete.${row.id}`, label: 'Delete', run: () => remove(row.id) },
      ],
    }),
  )
  screen.getByRole('grid').focus()
  await user.keyboard('{ArrowDown}{Enter}')
  expect(onOpen).toHaveBeenCalledWith(holders[1])
  await user.keyboard(' {Shift>}{ArrowDown}{ArrowDown}{/Shift}')
  expect(screen.getByText('3 selected')).toBeTruthy()
  await user.keyboard('{Escape}')
  expect(screen.queryByText('3 selected')).toBeNull()

  await user.keyboard('{Shift>}{F10}{/Shift}')
  await user.click(await screen.findByRole('menuitem', { name: 'Delete' }))
  expect(remove).toHaveBeenCalledWith('d')
  expect(onOpen).toHaveBeenCalledOnce()
})

it('never shows a failed read as an empty list', async () => {
  const user = userEvent.setup()
  const refetch = vi.fn()
  const query = { error: new Error('The connection was lost.'), refetch }
  const { rerender } = render(table({ rows: undefined, query }))
  expect(screen.queryByText('No holders yet')).toBeNull()
  expect(screen.getByRole('alert').textContent).toContain('Holders could not be loaded.')
  await user.click(screen.getByRole('button', { name: 'Try again' }))
  expect(refetch).toHaveBeenCalledOnce()

  // What was read before stays in view when a refresh fails.
  rerender(table({ query }))
  expect(screen.queryByRole('alert')).toBeNull()
  expect(screen.getByText('Amara')).toBeTruthy()
})
