-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function postara_end_round(uuid,timestamp with time zone,integer);

create or replace function public.postara_may(p_account_id uuid, p_right text) returns boolean language sql stable set search_path = '' as $$
  select p_account_id = any (app.postara_mine(p_right))
$$;

select app.offer('public.postara_may(uuid,text)', 'authenticated');

create or replace function public.postara_look_again(p_account_id uuid) returns void language sql security definer set search_path = '' as $$
  select app.postara_look_at(p_account_id, now())
$$;

select app.offer('public.postara_look_again(uuid)', 'service_role');

create or replace function public.postara_end_round(p_account_id uuid, p_there int, p_began timestamptz default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_threads uuid[];
begin
  with gone as (
    delete from public.postara_messages where account_id = p_account_id and gone_at < p_began returning thread_id
  ) select array_agg(distinct thread_id) into v_threads from gone;
  if v_threads is not null then perform app.postara_sum_up(v_threads); end if;
  update public.postara_accounts a set looked_at = now(), error = null, mails_there = coalesce(p_there, mails_there),
    mails_here = (select count(*) from public.postara_places p join public.postara_folders f on f.id = p.folder_id where f.account_id = a.id)
  where id = p_account_id and (mails_here < mails_there or mails_there <> p_there or error is not null or looked_at is null or looked_at < now() - interval '1 minute');
end $$;

select app.offer('public.postara_end_round(uuid,integer,timestamp with time zone)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
