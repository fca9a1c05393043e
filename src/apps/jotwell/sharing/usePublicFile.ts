import { useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { objectPath } from '#core/files/storageObjects.ts'
import {
  type FileAddress,
  outsideAddress,
  storedFileOf,
  type UseFileAddress,
} from '#core/richText/blocks/media/fileAddress.ts'
import { publicAssetBatcher } from './publicAssetBatcher.ts'

/** For people who have no account but the link of the page. */
export const usePublicFile: UseFileAddress = (attributes) => {
  const { token = '' } = useParams()
  const file = storedFileOf(attributes)
  const path = file && objectPath(file)
  const [signed, setSigned] = useState<FileAddress & { path?: string }>()
  useEffect(() => {
    if (!path) return
    let ended = false
    publicAssetBatcher.get(token, path).then(
      (url) => !ended && setSigned({ path, url, isLoading: false }),
      (error: Error) => {
        console.warn(`A file of the page can't be shown: ${path}`, error)
        if (!ended) setSigned({ path, error, isLoading: false })
      },
    )
    return () => {
      ended = true
    }
  }, [token, path])
  if (!path) return { url: outsideAddress(attributes), isLoading: false }
  return signed?.path === path ? signed : { isLoading: true }
}
