import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { trouverNavigateur } from './app/fenetre/navigateur.mjs'
import { ARGUMENTS_NAVIGATEUR, PATIENCE } from './outils/navigateur.mjs'

// `*.test.ts` runs in Node; `*.web.test.ts` needs a canvas or a GPU and runs in a real browser.
export default defineConfig({
  publicDir: 'app/jeu',
  optimizeDeps: {
    include: [
      'gltf-validator',
      'three',
      'three/addons/controls/OrbitControls.js',
      'three/addons/exporters/GLTFExporter.js',
      'three/addons/loaders/GLTFLoader.js',
      'three/addons/postprocessing/Pass.js',
      'three/addons/utils/BufferGeometryUtils.js',
    ],
  },
  test: {
    setupFiles: ['outils/hasard.ts'],
    testTimeout: PATIENCE,
    hookTimeout: PATIENCE,
    expect: { poll: { timeout: PATIENCE / 2 } },
    // The browser's project takes this from here.
    browser: { connectTimeout: PATIENCE },
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          environment: 'node',
          include: ['src/**/*.test.ts', 'app/**/*.test.ts', 'outils/**/*.test.ts'],
          exclude: ['**/*.web.test.ts'],
        },
      },
      {
        extends: true,
        test: {
          name: 'navigateur',
          include: ['src/**/*.web.test.ts'],
          fileParallelism: false,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                executablePath: trouverNavigateur(),
                args: ARGUMENTS_NAVIGATEUR,
                timeout: PATIENCE,
              },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
})
