-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.notice_to_mail(p_id uuid) returns setof public.notices language plpgsql set search_path = '' as $$
declare v_user_id constant uuid := (select user_id from public.notices where id = p_id and not is_read);
begin
  if v_user_id is null then return; end if;
  perform app.act_as(v_user_id);
  return query select * from public.notices where id = p_id;
  perform app.act_as(null);
end $$;

select app.offer('public.notice_to_mail(uuid)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
