import { z } from 'zod'
import type { Run } from './objectStore.ts'

export const ListRequest = z.object({
  prefix: z.string().default(''),
  limit: z.number().int().min(1).max(1000).catch(100),
  offset: z.number().int().min(0).catch(0),
  search: z.string().default(''),
  sortBy: z
    .object({
      column: z.enum(['name', 'created_at', 'updated_at', 'last_accessed_at']).catch('name'),
      order: z.enum(['asc', 'desc']).catch('asc'),
    })
    .default({ column: 'name', order: 'asc' }),
})

/** The files and folders right inside a folder, folders first. */
export async function listFolder(
  run: Run,
  bucket: string,
  { prefix, limit, offset, search, sortBy }: z.infer<typeof ListRequest>,
): Promise<unknown[]> {
  const folder = prefix.replace(/^\/+|\/+$/g, '')
  const { rows } = await run((db) =>
    db.query(
      `with inside as (
         select substr(name, length($2) + 1) as path, id, created_at, updated_at, last_accessed_at, metadata
         from storage.objects where bucket_id = $1 and starts_with(name, $2)
       ), entries as (
         select distinct split_part(path, '/', 1) as name, null::uuid as id, null::timestamptz as created_at,
           null::timestamptz as updated_at, null::timestamptz as last_accessed_at, null::jsonb as metadata
         from inside where path like '%/%'
         union all
         select * from inside where path not like '%/%'
       )
       select * from entries where strpos(lower(name), lower($3)) > 0
       order by id is not null, ${sortBy.column} ${sortBy.order}, name limit $4 offset $5`,
      [bucket, folder && `${folder}/`, search, limit, offset],
    ),
  )
  return rows
}
