-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.my_reduced_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct workspace_id), '{}') from public.sharewick_companies
  where id = any ((select app.my_member_companies())::uuid[])
    and id <> all ((select app.my_companies('people', true))::uuid[])
    and not (id = any ((select app.my_closed_companies())::uuid[])
      and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]))
$$;

create or replace function app.my_partly_seen_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct workspace_id), '{}') from public.sharewick_companies
  where id = any ((select app.my_member_companies())::uuid[])
    and id <> all ((select app.my_companies('records') || app.my_closed_companies())::uuid[])
$$;

create or replace function app.my_partly_closed_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct workspace_id), '{}') from public.sharewick_companies
  where workspace_id = any ((select app.my_workspaces())::uuid[])
    and id <> all ((select app.my_companies('records') || app.my_closed_companies())::uuid[])
$$;

create or replace function app.my_narrow_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct workspace_id), '{}') from public.sharewick_companies
  where workspace_id = any ((select app.my_workspaces())::uuid[]) and id <> all ((select app.my_closed_companies())::uuid[])
    and workspace_id not in (
    select workspace_id from public.sharewick_companies where id = any ((select app.my_companies('ownership'))::uuid[]))
$$;
set check_function_bodies = on;
-- End of the functions.
