-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.protect_by(p_table regclass, p_read text, p_write text) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, p_read);
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, p_write);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, p_write);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, p_write);
end $$;

create or replace function app.protect_workspace(
  p_table regclass, p_read text default 'viewer', p_write text default 'editor'
) returns void language plpgsql set search_path = '' as $$
declare
  v_may constant text := 'workspace_id = any ((select app.my_workspaces(%L))::uuid[])';
begin
  perform app.protect_by(p_table, format(v_may, p_read), format(v_may, p_write));
  perform app.keep_in_workspace(p_table);
end $$;

create or replace function app.protect_finance_lines(
  p_table regclass, p_column text, p_parent regclass, p_read text, p_write text
) returns void language plpgsql set search_path = '' as $$
declare
  v_may constant text := format(
    'exists (select from %s parent where parent.id = %I.%I and parent.company_id = any ((select app.my_finance_companies(%%L))::uuid[]))',
    p_parent, (select relname from pg_class where oid = p_table), p_column);
  v_read constant text := format(v_may, app.check_finance_capability(p_read));
  v_write constant text := format(v_may, app.check_finance_capability(p_write));
begin
  perform app.protect_by(p_table, v_read, v_write);
end $$;

create or replace function app.protect_finance(p_table regclass, p_read text, p_write text) returns void
language plpgsql set search_path = '' as $$
declare
  v_may constant text := 'company_id = any ((select app.my_finance_companies(%L))::uuid[])';
  v_read constant text := format(v_may, app.check_finance_capability(p_read));
  v_write constant text := format(v_may, app.check_finance_capability(p_write));
begin
  perform app.protect_by(p_table, v_read, v_write);
  perform app.keep_amounts_finite(p_table);
  perform app.keep_days_of_our_time(p_table);
end $$;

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
  perform app.protect_by(p_table, v_read, v_write);
end $$;

create or replace function app.protect_on_document(p_table regclass, p_read text default 'viewer') returns void
language plpgsql set search_path = '' as $$
declare
  v_rule constant text := 'document_id in (select id from public.scrivana_documents
    where workspace_id = any ((select app.my_workspaces(%L))::uuid[]))';
  v_read constant text := format(v_rule, p_read);
  v_write constant text := format(v_rule, 'editor');
begin
  perform app.protect_by(p_table, v_read, v_write);
end $$;

create or replace function app.protect_company(p_table regclass, p_area text, p_own text default null) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.protect_by(p_table,
    format('company_id = any ((select app.my_companies(%L))::uuid[])', p_area),
    format('company_id = any ((select app.my_companies(%L, true))::uuid[])', p_area));
  if p_own is not null then
    execute format('create policy read_own on %s for select to authenticated
      using (lower(%I) = (select app.my_email()) and company_id = any ((select app.my_member_companies())::uuid[]))',
      p_table, p_own);
  end if;
end $$;
set check_function_bodies = on;
-- End of the functions.
