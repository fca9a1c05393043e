-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.end_place(e public.crewden_employees) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_account constant uuid := coalesce(e.account_id, app.member_with(e.workspace_id, e.email));
  v_role constant text := (select role from public.workspace_members where workspace_id = e.workspace_id and user_id = v_account);
begin
  -- Whoever looks after the whole system can set a colleague's password, whatever is closed to them here.
  if exists (select from public.user_roles where user_id = v_account and role = 'super_admin') then
    perform app.tell_person(e.workspace_id, array(
      select m.user_id from public.workspace_members m
      where m.workspace_id = e.workspace_id and m.user_id <> v_account
        and (m.role = 'owner' or exists (select from public.user_roles r where r.user_id = m.user_id and r.role = 'super_admin'))),
      format('%s %s has left, and still administers this whole system', e.first_name, e.last_name), 'Another administrator ends that in Wardel', 'person/' || e.id);
  end if;
  if v_role is null or v_role = 'guest' then return; end if;
  if app.role_rank(v_role) >= 3 or e.account_id is null then
    perform app.tell_person(e.workspace_id, array(
      select user_id from public.workspace_members
      where workspace_id = e.workspace_id and app.role_rank(role) >= case when app.role_rank(v_role) >= 3 then 4 else 3 end and user_id <> v_account),
      format('%s %s has left, and is still %s here', e.first_name, e.last_name, case when v_role = 'viewer' then 'a viewer' else 'an ' || v_role end),
      'Say whether their account stays open', 'person/' || e.id);
    return;
  end if;
  insert into app.ended_places (workspace_id, user_id, role, books, appointment)
  values (e.workspace_id, e.account_id, v_role,
    (select jsonb_agg(to_jsonb(m)) from public.ledgra_members m join public.ledgra_companies c on c.id = m.company_id
      where c.workspace_id = e.workspace_id and m.user_id = e.account_id),
    (select to_jsonb(r) from public.crewden_roles r where workspace_id = e.workspace_id and user_id = e.account_id))
  on conflict (workspace_id, user_id) do update set role = excluded.role, books = excluded.books, appointment = excluded.appointment;
  update public.workspace_members set role = 'guest' where workspace_id = e.workspace_id and user_id = e.account_id;
end $$;
set check_function_bodies = on;
-- End of the functions.
