import { useState } from 'react'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { type SavedView, SavedViews as ViewsMenu } from './SavedViews.tsx'

interface ContractView extends SavedView {
  search: string
}

/** A list's filters under a name. The app keeps them, and says what belongs to a view. */
export default function SavedViews() {
  const [search, setSearch] = useState('Oslo')
  const [views, setViews] = useState<ContractView[]>([
    { id: '1', name: 'Contracts in Oslo', search: 'Oslo', isOwn: true },
    { id: '2', name: 'What Marit looks at', search: 'crane', isOwn: false, isShared: true },
  ])
  const put = (changed: ContractView) =>
    setViews(views.map((view) => (view.id === changed.id ? changed : view)))
  return (
    <Toolbar>
      <SearchField label="Search contracts" value={search} onValueChange={setSearch} />
      <ViewsMenu
        views={views}
        isCurrent={(view) => view.search === search}
        onSelect={(view) => setSearch(view.search)}
        onSave={async (name) =>
          setViews([...views, { id: crypto.randomUUID(), name, search, isOwn: true }])
        }
        onRename={async (view, name) => put({ ...view, name })}
        onShare={(view, isShared) => put({ ...view, isShared })}
        onRemove={(gone) => setViews(views.filter(({ id }) => id !== gone.id))}
      />
    </Toolbar>
  )
}
