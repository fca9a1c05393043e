-- People who come by without an account: readers of a page, those who sign up, those who answer a form. They are known by
-- a digest of their network address alone, and a whole office or a full hall has one address.

-- Counts somebody who comes by, and says how often their network did within the hour.
create or replace function app.count_visit(p_about text, p_visitor text) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  insert into app.visits as v (about, visitor) values (p_about, p_visitor)
  on conflict (about, visitor, hour) do update set count = v.count + 1 returning count into v_count;
  delete from app.visits where (about, visitor, hour) in (
    select about, visitor, hour from app.visits where hour < now() - interval '30 days' limit 20 for update skip locked);
  return v_count;
end $$;

-- Whether that is still a crowd of people, and no program that asks again and again.
create or replace function app.let_visitor(p_about text, p_visitor text, p_most int default 300) returns boolean
language sql security definer set search_path = '' as $$
  select app.count_visit(p_about, p_visitor) <= p_most
$$;
