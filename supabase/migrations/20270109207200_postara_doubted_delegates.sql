-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.postara_doubt_owner(p_about jsonb) returns jsonb language plpgsql set search_path = '' as $$
begin
  update public.postara_accounts set closed_at = now() where user_id = (p_about ->> 'user_id')::uuid and closed_at is null;
  delete from public.postara_delegates where delegate_user_id = (p_about ->> 'user_id')::uuid;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.
