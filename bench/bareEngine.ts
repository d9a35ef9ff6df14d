import type { DatabaseConnection } from "@/device";

/** Noting which chats have changed is the app's cost, so the bare side writes without it. */
export async function withoutChangeLog<Result>(
  connection: DatabaseConnection,
  work: () => Promise<Result>,
): Promise<Result> {
  const { rows } = await connection.execute<{ name: string; sql: string }>({
    sql: "SELECT name, sql FROM sqlite_temp_master WHERE type = 'trigger'",
  });
  await connection.transaction(rows.map(({ name }) => ({ sql: `DROP TRIGGER ${name}` })));
  const result = await work();
  await connection.transaction(
    rows.map(({ sql }) => ({ sql: sql.replace("CREATE TRIGGER", "CREATE TEMP TRIGGER") })),
  );
  return result;
}
