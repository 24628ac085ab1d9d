import protobuf from 'protobufjs/minimal.js'

type Message = Record<string, string | boolean>
/** For each field its number, and its value when it is absent. That value also tells the type. */
type Fields<Fielded> = { [Name in keyof Fielded]: [number: number, absent: Fielded[Name]] }

const WireType = { VARINT: 0, BYTES: 2, END_GROUP: 4 }

/** Writes and reads a message of texts and flags as protocol buffers. */
export function messageCodec<Fielded extends object>(table: Fields<Fielded>) {
  const fields = Object.entries<[number, string | boolean]>(table as Fields<Message>)

  function encode(message: Fielded): Buffer {
    const writer = protobuf.Writer.create()
    for (const [name, [number, absent]] of fields) {
      const value = (message as Message)[name] ?? absent
      if (value === absent) continue
      if (typeof value === 'string') writer.uint32((number << 3) | WireType.BYTES).string(value)
      else writer.uint32((number << 3) | WireType.VARINT).bool(value)
    }
    return Buffer.from(writer.finish())
  }

  function decode(bytes: Buffer): Fielded {
    const message: Message = Object.fromEntries(fields.map(([name, [, absent]]) => [name, absent]))
    const reader = protobuf.Reader.create(bytes)
    while (reader.pos < reader.len) {
      const tag = reader.uint32()
      if ((tag & 7) === WireType.END_GROUP) break
      const [name] = fields.find(([, [number]]) => number === tag >>> 3) ?? []
      if (name === undefined) reader.skipType(tag & 7)
      else message[name] = typeof message[name] === 'string' ? reader.string() : reader.bool()
    }
    return message as Fielded
  }

  return { encode, decode }
}
