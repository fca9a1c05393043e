import { useQuery } from '@tanstack/react-query'
import { callFunction } from '../data/functions.ts'
import { tableQuery } from '../data/queries.ts'

const status = tableQuery({
  key: ['ai-status'],
  tables: [],
  staleTime: 5 * 60_000,
  read: (signal) => callFunction('ai-status', {}, signal),
})

/** False once it is known that no AI model is set up; nobody is warned before that. */
export const useAiReady = (): boolean => useQuery(status).data?.isReady !== false

/** The names of the models that people can choose from, the usual one first. */
export const useAiModels = (): readonly string[] => useQuery(status).data?.models ?? []
