import { useSignedStorageUrl } from '#core/files/useSignedStorageUrl.ts'
import { useExamora } from './useExamora.ts'

/** The address at which the team sees a stored picture. */
export function usePicture(path: string): string | undefined {
  const { workspaceId } = useExamora()
  const key = path.split('/examora/')[1]
  return useSignedStorageUrl(key ? { workspaceId, app: 'examora', key } : null).url ?? undefined
}
