-- Whoever read one row of a table or sheet had every page of the workspace listed first. Asked with "exists",
-- PostgreSQL looks up the one page, or lists them all where that is quicker.
create or replace function app.protect_on_page(p_table regclass, p_column text default 'page_id') returns void
language plpgsql set search_path = '' as $$
declare
  v_mine constant text := 'select id from public.pages where workspace_id = any ((select app.my_workspaces(''editor''))::uuid[])';
  v_is_in_database constant boolean := p_column = 'database_id';
  v_read constant text := format('exists (select from public.%I other where other.id = %s.%I)',
    case when v_is_in_database then 'databases' else 'pages' end, (select quote_ident(relname) from pg_class where oid = p_table), p_column);
  v_write constant text := format('%I in (%s)', p_column, case when v_is_in_database
    then format('select id from public.databases where page_id in (%s)', v_mine) else v_mine end);
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, v_read);
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, v_write);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, v_write);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, v_write);
end $$;

do $$
declare v record;
begin
  for v in
    select c.oid::regclass as name, c.relname, m[1] as key, m[2] as other
    from pg_policy p join pg_class c on c.oid = p.polrelid
    cross join regexp_match(pg_get_expr(p.polqual, p.polrelid), '^\((\w+) IN \( SELECT \w+\.id\s+FROM (pages|databases)\)\)$') m
    where p.polname = 'read' and m is not null
  loop
    execute format('alter policy read on %s using (exists (select from public.%I other where other.id = %I.%I))',
      v.name, v.other, v.relname, v.key);
  end loop;
end $$;
