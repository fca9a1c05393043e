-- Tens of thousands of rows that have just come are unknown to the planner. It expected a few, and compared
-- each of them with each, which took longer than a statement may.
alter function public.publish_table_change(uuid, uuid, bigint, jsonb, text) set enable_nestloop = off;
