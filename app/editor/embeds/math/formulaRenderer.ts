import 'katex/dist/katex.min.css'

export { renderFormula } from '@/shared/renderFormula'
