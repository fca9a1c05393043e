/*
 * Lists the categories of the knowledge base with the number of articles in each, and lets them be
 * added and deleted. Both lists come from useKnowledgeBase and changes go back through it, so the
 * only state kept here is the name being typed.
 */
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { counted } from '#core/ui/notation.ts'
import { confirmDelete } from '../parts/confirmDelete.ts'
import { useKnowledgeBase } from '../records/knowledge.ts'

/** The groups of the articles, in the order in which customers see them. */
export function CategoryDialog({ onClose }: { onClose: () => void }) {
  const { articles, categories, createCategory, deleteCategory } = useKnowledgeBase()
  const [name, setName] = useState('')
  const add = async () => {
    // The name is checked here as well as on the button, because submitting the form calls add
    // directly.
    if (!name.trim()) return
    await createCategory({ name: name.trim() })
    // Comes after the await, so a name that could not be saved stays in the field for another try.
    setName('')
  }
  return (
    <Dialog open onOpenChange={onClose} title="Categories" size="sm">
      <DialogBody className="flex flex-col gap-3">
        <ul className="divide-y">
          {categories.map((category) => {
            // Counted from the loaded articles on each render. An article without a category
            // counts nowhere, so the numbers can add up to less than the total.
            const count = articles.filter(({ category_id }) => category_id === category.id).length
            return (
              <li key={category.id} className="flex items-center gap-2 py-1">
                <span className="min-w-0 flex-1 truncate">{category.name}</span>
                <span className="text-muted-foreground text-xs">{counted(count, 'article')}</span>
                <IconButton
                  icon={Trash2}
                  label={`Delete ${category.name}`}
                  size="icon-sm"
                  variant="ghost"
                  onClick={async () => {
                    const agreed = await confirmDelete(
                      category.name,
                      'Its articles stay, without a category.',
                    )
                    // Nothing is deleted without a yes, and the count beside the name shows how
                    // many articles would lose their category.
                    if (agreed) await deleteCategory(category.id)
                  }}
                />
              </li>
            )
          })}
        </ul>
        <form
          className="flex gap-2"
          onSubmit={(event) => {
            // Keeps the browser from sending the form itself and loading the page anew, which
            // would close the dialog.
            event.preventDefault()
            void add()
          }}
        >
          <Input
            aria-label="Name of a new category"
            placeholder="New category"
            value={name}
            onValueChange={setName}
            className="flex-1"
          />
          <Button disabled={!name.trim()} onClick={add}>
            Add
          </Button>
        </form>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Close</DialogClose>
      </DialogFooter>
    </Dialog>
  )
}
