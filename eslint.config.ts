import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'

/** Each folder of the app imports from those after it. */
const layers = ['features', 'components', 'chat', 'stores', 'app', 'api', 'platform']

export default ts.config(
  { ignores: ['dist', 'data', 'android', 'ios', '.cache'] },
  ...ts.configs.recommended,
  ...vue.configs['flat/recommended'],
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: ts.parser } },
  },
  {
    rules: {
      // The layout of the code is prettier's.
      'vue/max-attributes-per-line': 'off',
      'vue/singleline-html-element-content-newline': 'off',
      'vue/multiline-html-element-content-newline': 'off',
      'vue/html-self-closing': 'off',
      'vue/html-indent': 'off',
      'vue/html-closing-bracket-newline': 'off',
      'vue/first-attribute-linebreak': 'off',
      'vue/multi-word-component-names': 'off',
      'vue/attributes-order': 'off',
      'vue/require-default-prop': 'off',
      'vue/component-name-in-template-casing': ['error', 'PascalCase', { registeredComponentsOnly: true }],
      'vue/no-v-html': 'error',
      'no-undef': 'off',
    },
  },
  layers.slice(1).map((layer, index) => ({
    files: [`src/${layer}/**`],
    ignores: ['**/*.test.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: `^@/(${layers.slice(0, index + 1).join('|')})/`,
              message: `Imports point one way: ${layers.join(', ')}.`,
            },
          ],
        },
      ],
    },
  })),
)
