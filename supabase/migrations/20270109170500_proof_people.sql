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
set check_function_bodies = on;
-- End of the functions.

create trigger forget_place after update of role on public.workspace_members
  for each row when (old.role = 'guest' and new.role <> 'guest') execute function app.forget_place();
