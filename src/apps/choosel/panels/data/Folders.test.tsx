// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { Folders } from './Folders.tsx'

test('a folder that another device renamed keeps its new name unless someone types another', () => {
  const renameFolder = vi.fn()
  const show = (name: string) => (
    <Folders
      folders={[{ id: 'a', name, icon: 'folder', color: '', appIds: [] }]}
      renameFolder={renameFolder}
      createFolder={vi.fn()}
      deleteFolder={vi.fn()}
      updateFolderIcon={vi.fn()}
      updateFolderColor={vi.fn()}
    />
  )
  const { rerender } = render(show('Work'))
  rerender(show('Clients'))
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Folder name' })
  expect(field.value).toBe('Clients')
  fireEvent.blur(field)
  expect(renameFolder).not.toHaveBeenCalled()

  fireEvent.change(field, { target: { value: ' Friends ' } })
  fireEvent.keyDown(field, { key: 'Enter' })
  fireEvent.blur(field)
  expect(renameFolder.mock.calls).toEqual([['a', 'Friends']])
})
