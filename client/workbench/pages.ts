import type { Component } from 'vue'

/** Each `SomethingPage.vue` in a subfolder is a page at /workbench/something. */
const pageFiles = import.meta.glob<Component>('./*/*Page.vue', { import: 'default' })

export const workbenchPages = Object.entries(pageFiles).map(([file, load]) => {
  const componentName = file.replace(/^.*\/|Page\.vue$/g, '')
  const name = componentName.replace(/\B[A-Z]/g, letter => `-${letter}`).toLowerCase()
  return { name, path: `/workbench/${name}`, load }
})
