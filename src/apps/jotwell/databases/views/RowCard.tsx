import type { ReactNode } from 'react'
import { CardTitle } from '#core/views/CardTitle.tsx'
import { cellOf, type LinkedTables } from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import type { PropertyRecord, RowRecord } from '../tableRecords.ts'
import { CardValue } from './CardValue.tsx'
import { isTitle } from './databaseView.ts'

/** What a row is called; nothing while it has no title. */
export function titleOf(row: RowRecord, properties: readonly PropertyRecord[]): string {
  const property = properties.find(isTitle)
  return property ? cellText(property, cellOf(row, property.id)).trim() : ''
}

interface RowCardProps {
  row: RowRecord
  /** All that the view shows, the title among them. */
  properties: readonly PropertyRecord[]
  linked: LinkedTables
  cover?: ReactNode
}

/** A row on a card: its title, and below it whatever else is filled in. */
export function RowCard({ row, properties, linked, cover }: RowCardProps) {
  const title = titleOf(row, properties)
  return (
    <>
      {cover}
      <div className="flex flex-col gap-1.5 p-2.5">
        <CardTitle className="line-clamp-2 break-words font-medium">
          {title || <span className="text-muted-foreground">Untitled</span>}
        </CardTitle>
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1 text-muted-foreground text-xs empty:hidden">
          {properties.map(
            (property) =>
              !isTitle(property) && (
                <CardValue key={property.id} property={property} row={row} linked={linked} />
              ),
          )}
        </div>
      </div>
    </>
  )
}
