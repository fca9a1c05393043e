-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.dealwright_begin(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_currency text;
begin
  perform app.dealwright_require(p_workspace_id, 'editor');
  perform from public.workspaces where id = p_workspace_id for update;
  if exists (select from public.dealwright_pipelines where workspace_id = p_workspace_id) then return; end if;
  perform app.dealwright_add_pipeline(p_workspace_id, 'Sales');
  select currency into v_currency from (
    select base_currency as currency, created_at from public.ledgra_companies
    where workspace_id = p_workspace_id and settings -> 'demo' is null
    union all
    select s.settings ->> 'currency', c.created_at from public.sharewick_companies c
    join public.sharewick_settings s on s.company_id = c.id
    where c.workspace_id = p_workspace_id and s.settings -> 'demo' is null
  ) known where currency ~ '^[A-Z]{3}$' order by created_at limit 1;
  if v_currency is not null then
    insert into public.dealwright_settings (workspace_id, key, value)
    values (p_workspace_id, 'currency', to_jsonb(v_currency)) on conflict (workspace_id, key) do nothing;
  end if;
end $$;

select app.offer('public.dealwright_begin(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
