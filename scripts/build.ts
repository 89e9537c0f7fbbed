import { buildInto } from './build/product.ts'

await buildInto(process.argv[2] ?? 'dist')
