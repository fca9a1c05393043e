-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.tie_granted(p_employee_id uuid) returns void language plpgsql set search_path = '' as $$
declare v_grants constant uuid[] := array(
  select g.id from public.crewden_employees e join public.sharewick_companies c on c.workspace_id = e.workspace_id
  join public.sharewick_option_grants g on g.company_id = c.id and lower(trim(g.recipient_email)) = lower(trim(e.email))
  where e.id = p_employee_id and trim(e.email) <> '' and c.id = any ((select app.my_companies('people', true))::uuid[]));
begin
  if v_grants <> '{}' then perform app.tie_to_staff(v_grants, p_employee_id); end if;
end $$;

create or replace function app.tie_granted_person() returns trigger language plpgsql set search_path = '' as $$
begin
  perform app.tie_granted(new.id);
  return null;
end $$;

create or replace function app.tie_noticed_person() returns trigger language plpgsql set search_path = '' as $$
begin
  perform app.tie_granted(new.employee_id);
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger tie_noticed_person after update of status on public.sharewick_crewden_sync_events
  for each row when (current_user = 'authenticated' and old.status = 'pending' and new.status <> 'pending' and new.employee_id is not null)
  execute function app.tie_noticed_person();
