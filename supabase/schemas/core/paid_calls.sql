-- Counts a call to an outside service that whoever runs the system pays for, and refuses it where a person has made
-- enough of them today.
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
