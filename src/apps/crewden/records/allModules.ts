import type { Module } from './module.ts'

const files = import.meta.glob<Module>('../modules/*.ts', { eager: true, import: 'default' })

/** Every kind of record, by the name of its file. */
export const modules = new Map(
  Object.entries(files).map(([file, module]) => [file.slice('../modules/'.length, -3), module]),
)

export const allModules: readonly Module[] = [...modules.values()]
