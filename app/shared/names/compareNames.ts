/** As people count: "Page 9" comes before "Page 10". */
export const compareNames = new Intl.Collator(undefined, { numeric: true }).compare
