/** Every row of a list past the server's row limit. The query ends its order with `id`. */
export { readAll as fetchAllPages } from '#core/data/readAll.ts'
