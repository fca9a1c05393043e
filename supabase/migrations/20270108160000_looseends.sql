-- How often somebody called an outside service today that costs whoever runs the system.
create table app.paid_calls (
  user_id uuid references auth.users on delete cascade,
  service text,
  day date,
  count int not null default 1,
  primary key (user_id, service, day)
);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.count_paid_call(p_user_id uuid, p_service text, p_per_day int) returns void
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  if not exists (select from public.workspace_members where user_id = p_user_id and role <> 'guest') then
    raise exception 'Only members of a workspace can do that.' using errcode = '42501';
  end if;
  delete from app.paid_calls where day < current_date;
  insert into app.paid_calls as c (user_id, service, day) values (p_user_id, p_service, current_date)
  on conflict (user_id, service, day) do update set count = c.count + 1 returning count into v_count;
  if v_count > p_per_day then
    raise exception 'You have asked for % companies today, which is the most. Go on tomorrow.', p_per_day
      using errcode = 'PT429', detail = 'throttled';
  end if;
end $$;

select app.offer('public.count_paid_call(uuid,text,int)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
