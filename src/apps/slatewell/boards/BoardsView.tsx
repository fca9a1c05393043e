import { useFrame } from '#core/frame/useFrame.ts'
import { BoardPage } from '../board/BoardPage.tsx'
import { BoardsHome } from './BoardsHome.tsx'

/** All boards, or the one that the address names. */
export default function BoardsView() {
  const { detail } = useFrame()
  const [id] = detail.split(/[/?]/)
  return id ? <BoardPage key={id} id={id} /> : <BoardsHome />
}
