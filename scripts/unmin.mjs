/*
 * Builds the client for production without minifying it, into the folder given as the first
 * argument.
 */
import { build } from 'vite'
process.env.NODE_ENV = 'production'
await build({ configFile: 'vite.config.ts', logLevel: 'warn', build: { outDir: process.argv[2], minify: false } })
