/*
 * Builds the app's router, which keeps its place in the browser history.
 */
import { createRouter, createWebHistory } from 'vue-router'
import { appRoutes } from './routes'

export const router = createRouter({ history: createWebHistory('/'), routes: appRoutes })
