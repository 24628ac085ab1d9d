import { expect, test } from 'vitest'
import { labelPatterns, labelSlug } from './labels'

test.each([
  { text: '#start then #über-liste, #日本語 and (#no', labels: ['#start', '#über-liste', '#日本語'] },
  { text: 'C#no a#no #Проект! #a/b:c.d_e) #𠮷野家', labels: ['#Проект', '#a/b:c.d_e', '#𠮷野家'] },
  {
    text: '#książka, #việt-nam #हिन्दी #العربية #ქართული #cafe\u0301',
    labels: ['#książka', '#việt-nam', '#हिन्दी', '#العربية', '#ქართული', '#cafe\u0301'],
  },
  { text: '#🎉 #️⃣ #a🎉', labels: ['#a'] },
  {
    text: 'see #plan. #plan: #a/b/… #plan” #plan’s #日本。 #... #v1.2- #todo_',
    labels: ['#plan', '#plan', '#a/b', '#plan', '#plan’s', '#日本', '#v1.2-', '#todo_'],
  },
  { text: '<p>#tag</p>', labels: [], inHtml: ['#tag'] },
])('finds the labels of $text', ({ text, labels, inHtml = labels }) => {
  expect(Array.from(text.matchAll(labelPatterns.labelInText), match => match[1])).toEqual(labels)
  expect(Array.from(text.matchAll(labelPatterns.label), match => match[1])).toEqual(inHtml)
})

test.each([
  { name: '  My  Label (2)! ', slug: 'My-Label-2' },
  { name: 'Проект', slug: 'Проект' },
  { name: 'Dr. No.', slug: 'Dr.-No' },
  { name: '#- 🎉 -', slug: '' },
])('the label of "$name"', ({ name, slug }) => {
  expect(labelSlug(name)).toBe(slug)
})
