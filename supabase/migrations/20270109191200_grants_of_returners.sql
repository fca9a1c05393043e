-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.forget_place() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from app.ended_places where workspace_id = new.workspace_id and user_id = new.user_id;
  return null;
end $$;

create or replace function public.crewden_take_return_back(p_employee_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  e constant public.crewden_employees := app.require_hr(p_employee_id);
  v public.crewden_employments;
begin
  if e.employment_status = any ('{terminated,resigned}') then
    raise exception '% has left since. Take that back first.', e.first_name using errcode = 'PT409';
  end if;
  delete from public.crewden_employments
  where id = (select id from public.crewden_employments where employee_id = e.id order by last_day desc limit 1) returning * into v;
  if v.id is null then raise exception '% hasn''t worked here before.', e.first_name using errcode = 'PT409'; end if;
  update public.crewden_employees set hire_date = v.first_day, termination_date = v.last_day, leaves_as = v.left_as, employment_status = v.left_as
  where id = e.id;
end $$;

select app.offer('public.crewden_take_return_back(uuid)', 'authenticated');

create or replace function app.tie_granted_person() returns trigger language plpgsql set search_path = '' as $$
declare v_grants constant uuid[] := array(
  select g.id from public.sharewick_option_grants g join public.sharewick_companies c on c.id = g.company_id
  where c.workspace_id = new.workspace_id and lower(trim(g.recipient_email)) = lower(trim(new.email))
    and c.id = any ((select app.my_companies('people', true))::uuid[]));
begin
  if v_grants <> '{}' then perform app.tie_to_staff(v_grants, new.id); end if;
  return null;
end $$;

create or replace function app.tie_corrected_grant() returns trigger language plpgsql set search_path = '' as $$
begin
  perform app.tie_to_staff(array[new.id]);
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger forget_place after update of role on public.workspace_members
  for each row when (old.role = 'guest' and new.role <> 'guest') execute function app.forget_place();
create trigger tie_granted_person after insert or update of email on public.crewden_employees
  for each row when (current_user = 'authenticated' and trim(new.email) <> '') execute function app.tie_granted_person();
create trigger tie_corrected_grant after update of recipient_email on public.sharewick_option_grants
  for each row when (current_user = 'authenticated' and new.recipient_email is distinct from old.recipient_email and trim(new.recipient_email) <> '')
  execute function app.tie_corrected_grant();

-- A grant that is taken out of the archive ends with whoever has left since.
drop trigger end_with_service on public.sharewick_option_grants;
create trigger end_with_service before insert or update of shareholder_id, grant_date, status, termination_date, archived_at
  on public.sharewick_option_grants for each row execute function app.end_with_service();
