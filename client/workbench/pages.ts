import type { Component } from 'vue'

/** Every `SomethingPage.vue` in a folder of the workbench is a page of it, at /workbench/something. */
const files = import.meta.glob<Component>('./*/*Page.vue', { import: 'default' })

export const workbenchPages = Object.entries(files).map(([file, load]) => {
  const name = file.replace(/^.*\/|Page\.vue$/g, '').replace(/\B[A-Z]/g, letter => `-${letter}`).toLowerCase()
  return { name, path: `/workbench/${name}`, load }
})
