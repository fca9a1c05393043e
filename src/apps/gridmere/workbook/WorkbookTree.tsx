import { Link } from 'react-router'
import { navItemClass } from '#core/frame/NavItem.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { bySection, useWorkbooks } from './useWorkbooks.ts'

/** The workbooks in the sidebar, one press away from each other. */
export function WorkbookTree() {
  const { rows } = useWorkbooks()
  const { detail } = useFrame()
  return (
    <nav aria-label="Workbooks" className="flex flex-col gap-3 pt-3 pb-3 [contain:inline-size]">
      {bySection(rows).map(([section, books]) => (
        <div key={section}>
          <p className="px-2 pb-1 font-medium text-muted-foreground text-xs">{section}</p>
          {books.map(({ id, name, icon, is_sample }) => (
            <Link
              key={id}
              to={`/gridmere/${id}`}
              aria-current={detail.startsWith(id) ? 'page' : undefined}
              className={navItemClass}
            >
              <IconDisplay icon={icon || '📗'} />
              <span className="min-w-0 flex-1 truncate">{name}</span>
              {is_sample && <span className="text-2xs">Sample</span>}
            </Link>
          ))}
        </div>
      ))}
    </nav>
  )
}
