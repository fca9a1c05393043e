import { useSignedStorageUrl } from '#core/files/useSignedStorageUrl.ts'
import { outsideAddress, storedFileOf, type UseFileAddress } from './fileAddress.ts'

/** For members of the workspace, whose addresses are signed anew before they end. */
export const useSignedFile: UseFileAddress = (attributes) => {
  const file = storedFileOf(attributes)
  const signed = useSignedStorageUrl(file && { ...file, ttlSeconds: 3600 })
  return file ? signed : { url: outsideAddress(attributes), isLoading: false }
}
