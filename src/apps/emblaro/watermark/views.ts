/**
 * Offers one view, whose component is imported when `load` is called.
 */
export default [{ at: 'watermark', load: () => import('./WatermarkTool.tsx') }]
