-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.postara_end_delegates() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.postara_delegates d where old.user_id in (d.delegate_user_id, d.granter_user_id) and not exists (
    select from public.workspace_members own join public.workspace_members theirs using (workspace_id)
    where own.user_id = d.granter_user_id and theirs.user_id = d.delegate_user_id and own.role <> 'guest' and theirs.role <> 'guest');
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger end_delegates after delete on public.workspace_members for each row execute function app.postara_end_delegates();
