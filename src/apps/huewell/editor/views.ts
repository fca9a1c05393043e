export default [{ at: 'look', load: () => import('./SkinEditor.tsx') }]
